# What ./run and ./test share: the packages, the build, and a database server for tests. Each writes to build.log.

say() { printf 'ovra: %s\n' "$*"; }
fail() { printf 'ovra: %s\n' "$*" >&2; exit 1; }

as_root() { if [ "$(id -u)" = 0 ]; then "$@"; else sudo -- "$@"; fi; }

# install_packages [test|package]: what the build needs, and what only that needs besides.
install_packages() {
  local wanted missing
  wanted=$(grep -hv '^#' scripts/packages.txt ${1:+scripts/packages-$1.txt})
  missing=$(for p in $wanted; do dpkg-query -W -f '${Status}' "$p" 2>/dev/null | grep -q 'ok installed' || echo "$p"; done)
  [ -n "$missing" ] || return 0
  say "installing, which takes some minutes:" $missing
  # Another program may be installing something at the moment.
  { as_root apt-get update -qq -o DPkg::Lock::Timeout=600 \
    && as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends -o DPkg::Lock::Timeout=600 $missing; \
  } >build.log 2>&1 || fail "packages could not be installed: $(grep -v '^$' build.log | tail -5)
As root, run: apt-get update && apt-get install --no-install-recommends" $missing
}

build_project() {
  say "building"
  # A folder that was moved is configured anew.
  { cmake -S . -B build -G Ninja || cmake --fresh -S . -B build -G Ninja; } >build.log 2>&1 \
    && cmake --build build "$@" 2>&1 | tee -a build.log | show_steps \
    || { grep -E '(^|[ :])(fatal )?error: |^FAILED|undefined reference|CMake Error' -A3 build.log | grep -v '^env ' | head -40
         fail "the build failed: see build.log"; }
}

# On a terminal, how far a build has come, in one line.
show_steps() {
  local line
  while IFS= read -r line; do
    [ ! -t 1 ] || [[ ! $line =~ ^\[[0-9]+/[0-9]+\] ]] || printf '\r%s ' "${BASH_REMATCH[0]}"
  done
  [ ! -t 1 ] || printf '\r\033[K'
}

make_package() {
  say "packing"
  cpack --config build/CPackConfig.cmake -B build >>build.log 2>&1 || fail "the package could not be made: see build.log"
  say "made $(ls -t build/ovra_*.deb | head -1)"
}

# A server without passwords that listens on this machine only; its files lie in the folder given.
start_server() {
  local folder=$1 bin port=$((20000 + RANDOM % 20000))
  bin=$(ls -d /usr/lib/postgresql/*/bin | tail -1)
  say "starting a PostgreSQL server"
  [ "$(id -u)" != 0 ] || chown postgres "$folder"
  server_user "$bin/initdb" -D "$folder/data" -U postgres -A trust -E UTF8 --locale=C.UTF-8 >>build.log 2>&1 \
    || fail "the server could not be made: see build.log"
  server_user "$bin/pg_ctl" -D "$folder/data" -l "$folder/log" -w -o "-p $port -c unix_socket_directories= -c listen_addresses=127.0.0.1 \
    -c fsync=off -c synchronous_commit=off -c full_page_writes=off -c max_connections=100" start >>build.log 2>&1 \
    || fail "the server does not start: see build.log"
  export OVRA_TEST_SERVER=127.0.0.1:$port
}

stop_server() {
  server_user "$(ls -d /usr/lib/postgresql/*/bin | tail -1)/pg_ctl" -D "$1/data" -m immediate stop >/dev/null 2>&1 || true
  rm -rf "$1"
}

server_user() { if [ "$(id -u)" = 0 ]; then runuser -u postgres -- "$@"; else "$@"; fi; }

#!/usr/bin/env python3
"""Writes the code lists of countries and currencies from Debian's iso-codes: iso-codes.py FOLDER"""
import json, sys

source = '/usr/share/iso-codes/json/'

def write(table, columns, rows):
    with open(f'{sys.argv[1]}/{table}.tsv', 'w', encoding='utf-8') as out:
        for row in [columns, *sorted(rows)]:
            out.write('\t'.join(row) + '\n')

countries = json.load(open(source + 'iso_3166-1.json', encoding='utf-8'))['3166-1']
write('COUNTRY', ('LANG_ID', 'CODE', 'DESCRIPTION', 'TYPE'),
      [('en', c['alpha_2'], c.get('common_name', c['name']), 'I') for c in countries])
currencies = json.load(open(source + 'iso_4217.json', encoding='utf-8'))['4217']
write('CURRENCY_UNIT', ('LANG_ID', 'CODE', 'DESCRIPTION'),
      [('en', c['alpha_3'], c['name']) for c in currencies if not c['alpha_3'].startswith('X')])

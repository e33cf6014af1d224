#!/usr/bin/env python3
"""Converts the open database of mobile providers to the JSON tables for the provider presets.

mobile_providers.py serviceproviders.xml iso_3166-1.json tables.json
"""
import json
import sys
import xml.etree.ElementTree as ElementTree


def convert(element):
    """Names of attributes get the prefix "@". Several children with the same name become a list."""
    text = (element.text or "").strip()
    if not element.attrib and len(element) == 0:
        return text or None
    value = {"@" + name.replace("{http://www.w3.org/XML/1998/namespace}", "xml:"): content.strip()
             for name, content in element.items()}
    children = {}
    for child in element:
        children.setdefault(child.tag, []).append(convert(child))
    value.update({name: found if len(found) > 1 else found[0] for name, found in children.items()})
    if text:
        value["#text"] = text
    return value


database, countries, tables = sys.argv[1:]
providers = convert(ElementTree.parse(database).getroot())
names = {country["@code"]: country["name"] for country in providers["country"]}
with open(countries, encoding="utf-8") as countries_file:
    names.update({country["alpha_2"].lower(): country["name"] for country in json.load(countries_file)["3166-1"]
                  if country["alpha_2"].lower() in names})
with open(tables, "w", encoding="utf-8") as tables_file:
    json.dump({"dict_provider": providers, "dict_country": names}, tables_file, ensure_ascii=False,
              separators=(",", ":"))

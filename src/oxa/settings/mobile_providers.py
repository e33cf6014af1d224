#!/usr/bin/env python3
"""Turns the open database of mobile providers into the tables that the provider presets are chosen from.

mobile_providers.py serviceproviders.xml iso_3166-1.json tables.json
"""
import json
import sys
import xml.etree.ElementTree as ElementTree


def convert(element):
    """Attributes get an "@" before their names. Children of one name become a list if there are several."""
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

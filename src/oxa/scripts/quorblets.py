import importlib

# Quorblets that can be monitored: device identifier, module and class of each model, the oldest first.
MODELS = {
    'ptc': [(226, 'ptc', 'QuorbletPTC'), (2101, 'ptc_v2', 'QuorbletPTCV2')],
    'temperature': [(216, 'temperature', 'QuorbletTemperature'), (2113, 'temperature_v2', 'QuorbletTemperatureV2')],
    'humidity': [(27, 'humidity', 'QuorbletHumidity'), (283, 'humidity_v2', 'QuorbletHumidityV2')],
    'ambient_light': [(21, 'ambient_light', 'QuorbletAmbientLight'),
                      (259, 'ambient_light_v2', 'QuorbletAmbientLightV2'),
                      (2131, 'ambient_light_v3', 'QuorbletAmbientLightV3')],
    'io4': [(29, 'io4', 'QuorbletIO4'), (2111, 'io4_v2', 'QuorbletIO4V2')],
    'idi4': [(223, 'industrial_digital_in_4', 'QuorbletIndustrialDigitalIn4'),
             (2100, 'industrial_digital_in_4_v2', 'QuorbletIndustrialDigitalIn4V2')]}


# Returns identifiers and classes of the models that the board's bindings support. Raises if they lack the oldest.
def get_models(name):
    models = []
    for identifier, module, class_name in MODELS[name]:
        try:
            models.append((identifier, getattr(importlib.import_module('quenlo.quorblet_' + module), class_name)))
        except ImportError:
            if not models:
                raise
    return models

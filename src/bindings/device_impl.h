// Template definitions of device.h.
#pragma once

#include "bindings/streaming.h"

template <class... Values>
void Device::register_callback(Callback<Values...> callback,
                               std::type_identity_t<std::function<void(Values...)>> handler) const {
    if (!handler)
        return set_handler(callback.id, nullptr);
    if constexpr ((streaming::is_stream<Values> || ...)) {
        using Assembler = streaming::Assembler<Values...>;
        const std::shared_ptr<const PayloadHandler> replaced = find_handler(callback.id);
        set_handler(callback.id,
                    Assembler(*device_class().find_high_level_callback(callback.id), get_callback_form(-callback.id),
                              std::move(handler), replaced ? replaced->template target<Assembler>() : nullptr));
    } else {
        set_handler(callback.id, [form = get_callback_form(callback.id), handler = std::move(handler)](auto payload) {
            PayloadReader reader(payload, form);
            std::tuple<std::decay_t<Values>...> values{reader.read<std::decay_t<Values>>()...};
            std::apply(handler, std::move(values));
        });
    }
}

template <class Result, class... Arguments>
Result Device::request(int function_id, const Arguments &...arguments) const {
    const FunctionInfo &function = get_function(function_id);
    PayloadWriter writer(function.request);
    (writer.put(arguments), ...);
    Payload answer = send_request(function, writer.finish());
    if constexpr (!std::is_void_v<Result>)
        return PayloadReader(answer, function.response).read<Result>();
}

#include "simulator/simulator.h"

#include "bindings/quorb_master.h"
#include "bindings/quorblet_color_v2.h"
#include "bindings/quorblet_temperature_v2.h"
#include "bindings/uid.h"
#include "raw_client.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

uint32_t wire(const std::string &uid) {
    return uint32_t(base58decode(uid));
}

TEST(Simulator, AnswersEveryFunctionOfEveryKind) {
    Simulator simulator;
    RawClient client(simulator.port());
    uint32_t uid = 1000;
    for (const DeviceClass *kind : device_classes()) {
        SCOPED_TRACE(kind->class_name);
        simulator.plug(*kind, base58encode(++uid));
        for (auto functions : {kind->functions, kind->common_functions}) {
            for (const FunctionInfo &function : functions) {
                if (function.name == "reset")
                    continue;
                auto answer = client.call(uid, function.id, Bytes(size_t(payload_size(function.request))));
                EXPECT_EQ(answer.size(), size_t(8 + payload_size(function.response))) << function.name;
                EXPECT_EQ(answer.size() > 7 ? answer[7] : -1, 0) << function.name;
            }
        }
    }
}

TEST(Simulator, ReadmeExample) {
    Simulator simulator;
    simulator.plug<QuorbMaster>("6abc");
    auto &color = simulator.plug<QuorbletColorV2>("xyz", {.parent = "6abc", .position = 'b', .firmware = {2, 0, 3}});
    color.set("get_illuminance", 1234);

    RawClient client(simulator.port());
    EXPECT_THAT(client.call(wire("xyz"), QuorbletColorV2::FUNCTION_GET_ILLUMINANCE), testing::SizeIs(12));
    client.call(wire("xyz"), QuorbletColorV2::FUNCTION_SET_LIGHT, {1});
    EXPECT_EQ(color.wait_for_request("set_light").values, true);
    EXPECT_EQ(color.get("get_light"), true);
}

} // namespace

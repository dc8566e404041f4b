#include "client.h"

TEST(Session, FiftyConnectionsOfFifty) {
    Home home;
    Standin service;
    home.pin(service);
    for (int i = 0; i < 50; i++) {
        Client client(service.port());
        ULONGLONG began = GetTickCount64();
        client.start();
        ASSERT_TRUE(client.connected());
        ASSERT_EQ(service.waitFor("hello", 1000).packet.g("client"), CLIENT_NAME);
        EXPECT_LT(GetTickCount64() - began, 1000u) << i;
    }
    EXPECT_EQ(service.heard("hello").size(), 50u);
}

import { afterEach, expect, test, vi } from "vitest";
import { createWebPush } from "./webPush.ts";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test.each([
  ["an iPhone", "Mozilla/5.0 (iPhone; CPU iPhone OS 18_5 like Mac OS X) AppleWebKit/605.1.15", 0],
  ["Android", "Mozilla/5.0 (Linux; Android 10; K) AppleWebKit/537.36 Chrome/138.0.0.0", 1],
])(
  "on %s, the client asks for permission only if it can show notifications",
  (_, userAgent, times) => {
    const requestPermission = vi.fn();
    vi.stubGlobal("Notification", { permission: "default", requestPermission });
    vi.spyOn(navigator, "userAgent", "get").mockReturnValue(userAgent);
    vi.spyOn(navigator.userActivation, "isActive", "get").mockReturnValue(true);
    createWebPush(localStorage).askPermission();
    expect(requestPermission).toHaveBeenCalledTimes(times);
  },
);

import { expect, test } from "vitest";
import { describeBrowser } from "./describeBrowser.ts";

const WEBKIT = "AppleWebKit/537.36 (KHTML, like Gecko)";

test.each([
  {
    userAgent: `Mozilla/5.0 (Linux; Android 14; Pixel 8) ${WEBKIT} Chrome/126.0.0.0 Mobile Safari/537.36`,
    words: "Android Phone Chrome Blink 126.0.0.0",
  },
  {
    userAgent: `Mozilla/5.0 (Linux; Android 13; SM-X700) ${WEBKIT} SamsungBrowser/25.0 Chrome/121.0.0.0 Safari/537.36`,
    words: "Android Tablet Samsung Internet Blink 25.0",
  },
  {
    userAgent: `Mozilla/5.0 (Windows NT 10.0; Win64; x64) ${WEBKIT} Chrome/126.0.0.0 Safari/537.36 Edg/126.0.2592.87`,
    words: "Windows Desktop Edge Blink 126.0.2592.87",
  },
  {
    userAgent: `Mozilla/5.0 (iPhone; CPU iPhone OS 17_5 like Mac OS X) ${WEBKIT} CriOS/126.0.6478.54 Mobile/15E148 Safari/604.1`,
    words: "iOS Phone Chrome WebKit 126.0.6478.54",
  },
  {
    userAgent: `Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) ${WEBKIT} Version/17.5 Safari/605.1.15`,
    words: "macOS Desktop Safari WebKit 17.5",
  },
  {
    userAgent: `Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) ${WEBKIT} Version/17.5 Safari/605.1.15`,
    hasTouch: true,
    words: "iOS Tablet Safari WebKit 17.5",
  },
  {
    userAgent: "Mozilla/5.0 (X11; Linux x86_64; rv:127.0) Gecko/20100101 Firefox/127.0",
    words: "Linux Desktop Firefox Gecko 127.0",
  },
  { userAgent: "", words: "unknown Desktop unknown unknown unknown" },
])("recognises $words", ({ userAgent, hasTouch = false, words }) => {
  expect(Object.values(describeBrowser(userAgent, hasTouch)).join(" ")).toBe(words);
});

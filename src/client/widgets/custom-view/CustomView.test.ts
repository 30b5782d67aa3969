import { expect, test } from "vitest";
import { loadTexts } from "../../../shared/text/texts.ts";
import { sampleHost } from "../sampleHost.ts";
import { Widget } from "../Widget.ts";
import { CustomView } from "./CustomView.ts";

test("a page can put no link into the client's own message", async () => {
  const host = sampleHost(await loadTexts("english"));
  const message = 'Your session has expired. <a href="https://evil.example">Sign in</a>';
  new CustomView(new Widget({ id: 1 }), host).hear({ scriptError: { message } });
  expect(host.messages.box?.message).toContain("&lt;a href");
  expect(host.messages.box?.message).not.toContain("<");
});

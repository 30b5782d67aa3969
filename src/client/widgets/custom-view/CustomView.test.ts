import { expect, test, vi } from "vitest";
import { encodeBase64 } from "../../../shared/core/base64.ts";
import { loadTexts } from "../../../shared/text/texts.ts";
import { createSampleHost } from "../createSampleHost.ts";
import { Widget } from "../Widget.ts";
import { CustomView } from "./CustomView.ts";

test("an error message from a page can't contain a link", async () => {
  const host = createSampleHost(await loadTexts("english"));
  const message = 'Your session has expired. <a href="https://evil.example">Sign in</a>';
  new CustomView(new Widget({ id: 1 }), host).reportPageError({ scriptError: { message } });
  expect(host.messages.box?.message).toContain("&lt;a href");
  expect(host.messages.box?.message).not.toContain("<");
});

test("a script that was saved with a copy is inserted into the page and can't end its own element", async () => {
  const code = `say("</script><!-- é")`;
  const address = `data:text/javascript;base64,${encodeBase64(code)}`;
  const host = createSampleHost(await loadTexts("english"), {}, { customViewScripts: [address] });
  const view = new CustomView(new Widget({ id: 1, customVisualizationHTML: "<p>Hi</p>" }), host);
  await vi.waitFor(() => expect(view.markup).toMatch(/<p>Hi<\/p>$/));
  expect(view.markup).toContain(`<script>say("\\x3c/script>\\x3c!-- é")</script>`);
});

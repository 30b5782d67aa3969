import { expect, onTestFinished, test } from "vitest";
import { render } from "vitest-browser-react";
import { loadTexts } from "../../../shared/text/texts.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { sampleHost } from "../sampleHost.ts";
import { Widget } from "../Widget.ts";
import { ContentPane } from "./ContentPane.tsx";

test("a page that is longer than its place does not scroll while the dashboard is panned", async () => {
  const texts = await loadTexts("english");
  const heard: unknown[] = [];
  const listen = ({ data }: MessageEvent) => heard.push(data);
  addEventListener("message", listen);
  onTestFinished(() => removeEventListener("message", listen));
  const content = `<div style="height: 3000px"></div><script>
    const read = () => getComputedStyle(document.documentElement).overflowY;
    setInterval(() => parent.postMessage(read(), "*"), 20);
  </script>`;
  const widget = new Widget({ id: 1, type: "html", properties: { content } });
  const view = (isPanned: boolean) => (
    <TextsProvider texts={texts}>
      <ContentPane widget={widget} host={sampleHost(texts, {}, { isPanned })} />
    </TextsProvider>
  );
  const { rerender } = await render(view(true));
  await expect.poll(() => heard.at(-1)).toBe("hidden");
  await rerender(view(false));
  await expect.poll(() => heard.at(-1)).toBe("visible");
});

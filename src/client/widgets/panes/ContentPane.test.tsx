import { expect, onTestFinished, test } from "vitest";
import { render } from "vitest-browser-react";
import { loadTexts } from "../../../shared/text/texts.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { sampleHost } from "../sampleHost.ts";
import { Widget } from "../Widget.ts";
import { ContentPane } from "./ContentPane.tsx";

test("a page that is longer than its place does not scroll while the dashboard is moved first", async () => {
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
  const view = (isHeld: boolean) => (
    <TextsProvider texts={texts}>
      <ContentPane widget={widget} host={sampleHost(texts, {}, { isPanned: true, isHeld })} />
    </TextsProvider>
  );
  const { rerender } = await render(view(true));
  await expect.poll(() => heard.at(-1)).toBe("hidden");
  await rerender(view(false));
  await expect.poll(() => heard.at(-1)).toBe("visible");
});

test("a link to a part of the page scrolls there, and others lead to the server", async () => {
  const texts = await loadTexts("english");
  const heard: unknown[] = [];
  const listen = ({ data }: MessageEvent) => heard.push(data);
  addEventListener("message", listen);
  onTestFinished(() => removeEventListener("message", listen));
  const content = `<a href="#b">jump</a><a href="viewer">page</a><p style="margin: 3000px 0" id="b">b</p>
  <script>
    addEventListener("scroll", () => parent.postMessage("scrolled", "*"));
    parent.postMessage(document.links[1].href, "*");
    setTimeout(() => document.links[0].click(), 100);
  </script>`;
  const widget = new Widget({ id: 1, type: "html", properties: { content } });
  const host = sampleHost(texts, {}, { baseUrl: "https://server.test/server" });
  await render(
    <TextsProvider texts={texts}>
      <ContentPane widget={widget} host={host} />
    </TextsProvider>,
  );
  await expect.poll(() => heard).toContain("scrolled");
  expect(heard).toContain("https://server.test/server/viewer");
});

test("a link that runs a script of the page does so there", async () => {
  const texts = await loadTexts("english");
  const heard: unknown[] = [];
  const listen = ({ data }: MessageEvent) => heard.push(data);
  addEventListener("message", listen);
  onTestFinished(() => removeEventListener("message", listen));
  const content = `<a href="javascript:say('5%25,%205%')">Say</a><script>
    const say = (text) => parent.postMessage(text, "*");
    setTimeout(() => document.links[0].click(), 100);
  </script>`;
  const widget = new Widget({ id: 1, type: "html", properties: { content } });
  await render(
    <TextsProvider texts={texts}>
      <ContentPane widget={widget} host={sampleHost(texts)} />
    </TextsProvider>,
  );
  await expect.poll(() => heard).toContain("5%, 5%");
});

test("a link that would take the place of the client opens beside it", async () => {
  const texts = await loadTexts("english");
  const heard: unknown[] = [];
  const listen = ({ data }: MessageEvent) => heard.push(data);
  addEventListener("message", listen);
  onTestFinished(() => removeEventListener("message", listen));
  const content = `<a href="viewer" target="_top">page</a><script>
    addEventListener("click", (event) => {
      event.preventDefault();
      parent.postMessage(document.links[0].target, "*");
    });
    setTimeout(() => document.links[0].click(), 100);
  </script>`;
  const widget = new Widget({ id: 1, type: "html", properties: { content } });
  await render(
    <TextsProvider texts={texts}>
      <ContentPane widget={widget} host={sampleHost(texts)} />
    </TextsProvider>,
  );
  await expect.poll(() => heard).toContain("_blank");
});

test("a page that changes adds no step to the history", async () => {
  const texts = await loadTexts("english");
  const heard: unknown[] = [];
  const listen = ({ data }: MessageEvent) => heard.push(data);
  addEventListener("message", listen);
  onTestFinished(() => removeEventListener("message", listen));
  const sayVersion = (version: number) => ({
    content: `<script>addEventListener("load", () => parent.postMessage(${version}, "*"))</script>`,
  });
  const widget = new Widget({ id: 1, type: "html", properties: sayVersion(1) });
  await render(
    <TextsProvider texts={texts}>
      <ContentPane widget={widget} host={sampleHost(texts)} />
    </TextsProvider>,
  );
  await expect.poll(() => heard).toContain(1);
  const { length } = history;
  widget.properties = sayVersion(2);
  await expect.poll(() => heard).toContain(2);
  expect(history.length).toBe(length);
});

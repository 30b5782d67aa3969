import { expect, onTestFinished, test } from "vitest";
import { render } from "vitest-browser-react";
import { loadTexts } from "../../../shared/text/texts.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { createSampleHost } from "../createSampleHost.ts";
import { Widget } from "../Widget.ts";
import type { WidgetHost } from "../WidgetHost.ts";
import { ContentPane } from "./ContentPane.tsx";

/**
 * Shows a page that a designer has written. `heard` contains the messages that the page sends to the client.
 */
async function show(content: string, setting?: Partial<WidgetHost>) {
  const texts = await loadTexts("english");
  const heard: unknown[] = [];
  const listen = ({ data }: MessageEvent) => data.isListening || heard.push(data);
  addEventListener("message", listen);
  onTestFinished(() => removeEventListener("message", listen));
  const widget = new Widget({ id: 1, type: "html", properties: { content } });
  const draw = (hostFields?: Partial<WidgetHost>) => (
    <TextsProvider texts={texts}>
      <ContentPane widget={widget} host={createSampleHost(texts, {}, hostFields)} />
    </TextsProvider>
  );
  const { rerender } = await render(draw(setting));
  return { heard, widget, change: (hostFields: Partial<WidgetHost>) => rerender(draw(hostFields)) };
}

test("a page doesn't scroll while a drag moves the dashboard", async () => {
  const content = `<div style="height: 3000px"></div><script>
    const read = () => getComputedStyle(document.documentElement).overflowY;
    setInterval(() => parent.postMessage(read(), "*"), 20);
  </script>`;
  const { heard, change } = await show(content, { isPanModeOn: true, blocksInnerScrolling: true });
  await expect.poll(() => heard.at(-1)).toBe("hidden");
  await change({ isPanModeOn: true, blocksInnerScrolling: false });
  await expect.poll(() => heard.at(-1)).toBe("visible");
});

test("a page has its font and doesn't scroll, even if one of its images is still loading", async () => {
  const body = JSON.stringify({ match: "uploadedimages/late.svg", ms: 5000 });
  const headers = { "content-type": "application/json" };
  await fetch("/server/__test/delay", { method: "POST", headers, body });
  const content = `<img src="${location.origin}/server/uploadedimages/late.svg"><script>
    const read = () => [document.fonts.size, getComputedStyle(document.documentElement).overflowY];
    setInterval(() => parent.postMessage([document.readyState, ...read()], "*"), 20);
  </script>`;
  const { heard } = await show(content, { isPanModeOn: true, blocksInnerScrolling: true });
  await expect.poll(() => heard).toContainEqual(["interactive", 1, "hidden"]);
});

test.each([
  ["a chart", `<div id="part" style="height: 100%"></div>`],
  ["a nested page", `<iframe id="part" style="height: 100%; border: 0"></iframe>`],
])("%s with a height of 100 % fills the page, and nothing scrolls", async (_, markup) => {
  // On a busy machine, the page is loaded before the browser calculates its layout.
  const { heard } = await show(`${markup}<script>addEventListener("load", () => setInterval(() => {
    const { scrollHeight } = document.documentElement;
    parent.postMessage([part.offsetHeight - innerHeight, scrollHeight - innerHeight], "*");
  }, 20))</script>`);
  await expect.poll(() => heard.at(-1)).toEqual([0, 0]);
});

test("a chart that fills its page shrinks with the widget", async () => {
  const { heard } = await show(`<div id="chart" style="height: 100%"></div><script>
    const draw = () => {
      const height = chart.clientHeight;
      chart.innerHTML = '<div style="height: ' + height + 'px"></div>';
      parent.postMessage(height, "*");
    };
    new ResizeObserver(draw).observe(chart);
  </script>`);
  const frame = document.querySelector("iframe");
  for (const height of [500, 200]) {
    if (frame) frame.style.blockSize = `${height}px`;
    await expect.poll(() => heard.at(-1)).toBe(height);
  }
});

test("a page that fills the widget only scrolls its own list, not its header", async () => {
  const { heard } = await show(`<style>html, body { height: 100% }</style>
  <div style="display: flex; flex-direction: column; height: 100%">
    <b>Head</b><div style="overflow: auto"><p style="height: 3000px">Rows</p></div>
  </div><script>addEventListener("load", () => {
    parent.postMessage(document.documentElement.scrollHeight - innerHeight, "*");
  })</script>`);
  await expect.poll(() => heard).toContain(0);
});

test("superscript text stays raised", async () => {
  const { heard } = await show(`<script>addEventListener("load", () => {
    parent.postMessage(getComputedStyle(document.querySelector("sup")).verticalAlign, "*");
  })</script>100 m<sup>2</sup>`);
  await expect.poll(() => heard).toContain("super");
});

test.each([
  ["at the top of the page", "", 0],
  ["below the margin that the page sets", "<style>h2 { margin: 8px 0 }</style>", 8],
])("a heading is %s", async (_, style, expected) => {
  // The styles of the client may only apply after the first message.
  const say = "<script>setInterval(() => parent.postMessage([part.offsetTop], '*'), 20)</script>";
  const { heard } = await show(`${style}<h2 id="part">North</h2>${say}`);
  await expect.poll(() => heard).toContainEqual([expected]);
});

test("a link to a part of the page scrolls there, and other links are relative to the server", async () => {
  const content = `<a href="#b">jump</a><a href="viewer">page</a><p style="margin: 3000px 0" id="b">b</p>
  <script>
    addEventListener("scroll", () => parent.postMessage("scrolled", "*"));
    parent.postMessage(document.links[1].href, "*");
    setTimeout(() => document.links[0].click(), 100);
  </script>`;
  const { heard } = await show(content, { baseUrl: "https://server.test/server" });
  await expect.poll(() => heard).toContain("scrolled");
  expect(heard).toContain("https://server.test/server/viewer");
});

test("an image that is too wide is reduced without distortion, however its size is set", async () => {
  const imageUrl =
    "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='30' height='30'/>";
  const sizes = ['width="3000" height="1500"', 'style="width: 3000px; height: 1500px"'];
  const content = `${sizes.map((size) => `<img src="${imageUrl}" ${size}>`).join("")}
  <img src="${imageUrl}" width="40" height="10"><script>
    const read = () => Array.from(document.images, ({ width, height }) => (width / height).toFixed(1));
    setInterval(() => parent.postMessage(read().join(), "*"), 20);
  </script>`;
  const { heard } = await show(content);
  await expect.poll(() => heard.at(-1)).toBe("2.0,2.0,4.0");
});

test("an image with `object-fit: cover` keeps the height that the page sets", async () => {
  const imageUrl =
    "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='30' height='10'/>";
  const { heard } = await show(`<img src="${imageUrl}" id="cut"
    style="width: 3000px; height: 900px; object-fit: cover"><img src="${imageUrl}" id="squeezed"
    style="width: 3000px; height: 900px"><script>
    setInterval(() => parent.postMessage([cut.height, squeezed.height < 900], "*"), 20);
  </script>`);
  await expect.poll(() => heard.at(-1)).toEqual([900, true]);
});

test("a link with a script runs it in the page", async () => {
  const content = `<a href="javascript:say('5%25,%205%')">Say</a><script>
    const say = (text) => parent.postMessage(text, "*");
    setTimeout(() => document.links[0].click(), 100);
  </script>`;
  const { heard } = await show(content);
  await expect.poll(() => heard).toContain("5%, 5%");
});

test("a link that would replace the client opens in a new tab", async () => {
  const content = `<a href="viewer" target="_top">page</a><script>
    addEventListener("click", (event) => {
      event.preventDefault();
      parent.postMessage(document.links[0].target, "*");
    });
    setTimeout(() => document.links[0].click(), 100);
  </script>`;
  const { heard } = await show(content);
  await expect.poll(() => heard).toContain("_blank");
});

test("a changed page doesn't add an entry to the browser's history", async () => {
  const sayVersion = (version: number) =>
    `<script>addEventListener("load", () => parent.postMessage(${version}, "*"))</script>`;
  const { heard, widget } = await show(sayVersion(1));
  await expect.poll(() => heard).toContain(1);
  const { length } = history;
  widget.properties = { content: sayVersion(2) };
  await expect.poll(() => heard).toContain(2);
  expect(history.length).toBe(length);
});

test("a page finds its stored values again when it is reloaded with other figures", async () => {
  const { heard, widget } = await show(`<script>
    document.cookie = "seen=1";
    localStorage.setItem("tab", 2);
    localStorage.isOpen = true;
    localStorage.seen = 1;
    localStorage.removeItem("seen");
    sessionStorage.setItem("tab", 3);
    parent.postMessage([localStorage.length, localStorage.tab, document.cookie], "*");
  </script>`);
  await expect.poll(() => heard).toContainEqual([2, "2", ""]);
  widget.properties = {
    content: `<script>
      const kept = Object.keys(localStorage).map((name) => [name, localStorage[name]]);
      parent.postMessage([kept, sessionStorage.getItem("tab"), localStorage.getItem("seen")], "*");
    </script>`,
  };
  const storedItems = [
    ["tab", "2"],
    ["isOpen", "true"],
  ];
  await expect.poll(() => heard).toContainEqual([storedItems, "3", null]);
});

test("an `alert` of a page shows its message, and disappears after OK", async () => {
  const { heard } =
    await show(`<a href="javascript:alert('Ask the &lt;shift lead&gt;')">?</a><script>
    const open = () => document.querySelector("dialog[open]")?.innerText.replace(/\\s+/g, " ") ?? "";
    setTimeout(() => {
      document.links[0].click();
      parent.postMessage(open(), "*");
      document.querySelector("dialog button").click();
      setTimeout(() => parent.postMessage("then" + open(), "*"), 50);
    }, 100);
  </script>`);
  await expect.poll(() => heard).toEqual(["Ask the <shift lead> OK", "then"]);
});

test("a video in a page can fill the screen", async () => {
  const { heard } = await show(
    `<script>parent.postMessage(document.fullscreenEnabled, "*")</script>`,
  );
  await expect.poll(() => heard).toEqual([true]);
});

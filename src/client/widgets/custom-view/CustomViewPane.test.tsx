import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { log } from "../../../shared/core/log.ts";
import { loadTexts } from "../../../shared/text/texts.ts";
import { createSampleHost } from "../createSampleHost.ts";
import { Widget } from "../Widget.ts";
import { CustomViewPane } from "./CustomViewPane.tsx";

const texts = await loadTexts("english");

async function show(answer: object) {
  const logged = vi.spyOn(log, "error").mockImplementation(() => undefined);
  const host = createSampleHost(texts, {}, { customViewScripts: ["charts.js"] });
  const widget = new Widget({ id: 1, type: "comparative", title: "Calendar", ...answer });
  const screen = await render(
    <div style={{ height: 200 }}>
      <CustomViewPane widget={widget} host={host} />
    </div>,
  );
  return { host, logged, screen, widget };
}

const writePage = (script: string) => ({
  customVisualizationHTML: `<div id="chart" style="height:99px"></div><script>${script}</script>`,
});

/** Waits for a message from the page to the client. Ignores messages that are not arrays. */
function hearPage(): Promise<unknown> {
  return new Promise((resolve) => {
    addEventListener("message", ({ data }) => Array.isArray(data) && resolve(data));
  });
}

test("a page can draw with the chart engine, but can't read anything of the client", async () => {
  localStorage.setItem("secret", "1");
  const pendingMessage = hearPage();
  await show(
    writePage(`
      const read = (what) => { try { return String(what()); } catch (error) { return error.name; } };
      new orvaneCharts.Chart(document.querySelector("#chart"))
        .draw({ options: { series: [{ type: "column", data: [1, 2] }] }, width: 200, height: 99 });
      parent.postMessage([
        document.querySelectorAll("#chart svg").length,
        origin,
        read(() => localStorage.getItem("secret")),
        read(() => document.cookie),
        read(() => parent.document.title),
        read(() => parent.location.href),
      ], "*");`),
  );
  const denied = "SecurityError";
  expect(await pendingMessage).toEqual([1, "null", "null", "", denied, denied]);
});

test("the user sees only the first error of a page, and the log contains all", async () => {
  const { host, logged, screen } = await show(
    writePage(`
      parent.postMessage({ scriptError: { message: 7 } }, "*");
      setTimeout(() => { throw new Error("first"); });
      setTimeout(() => { throw new Error("second"); }, 50);`),
  );
  await expect.poll(() => logged.mock.calls.length).toBe(2);
  const [entry] = logged.mock.calls[0] ?? [];
  expect(entry).toMatch(/^Uncaught Error: first\nError: first\n +at /);
  expect(host.messages.box).toMatchObject({
    title: "Custom View Script Error",
    message: "Uncaught Error: first",
  });
  expect(screen.container.querySelector("iframe")).not.toBeNull();
});

test.each([
  [
    "a message of the server",
    { customVisualizationMessage: "<b>No</b>", ...writePage("") },
    "<b>No</b>",
  ],
  ["an empty page", { customVisualizationHTML: "" }, texts.NO_CUSTOM_TEMPLATE_DEFINED],
])("a custom view with %s shows a text instead", async (_, answer, expected) => {
  const { screen } = await show(answer);
  expect(screen.container.textContent).toBe(expected);
  expect(screen.container.querySelector("iframe")).toBeNull();
});

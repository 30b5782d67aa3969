import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { DiagnosticsDialog } from "./DiagnosticsDialog.tsx";

afterEach(() => vi.unstubAllGlobals());

test("of thousands of traces those in view are in the page, and the one where the keyboard is", async () => {
  const traces = Array.from({ length: 3000 }, (_, index) => ({ traceId: `trace ${index}` }));
  vi.stubGlobal("fetch", async () => Response.json(traces));
  const { container } = await render(
    <EmbeddedTextsProvider texts={await loadEmbeddedTexts("english")}>
      <div style={{ display: "flex", blockSize: 400 }}>
        <DiagnosticsDialog hostContainer={{ onCalloutCancel: vi.fn() }} />
      </div>
    </EmbeddedTextsProvider>,
  );
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await expect.element(button("trace 0")).toHaveFocus();
  const scroller = container.querySelector("form");
  const scrollToEnd = () => {
    scroller?.scrollTo(0, scroller.scrollHeight);
    return button("trace 2999").elements().length;
  };
  await expect.poll(scrollToEnd).toBe(1);
  await expect.element(button("trace 0")).toHaveFocus();
  expect(page.getByRole("row").elements().length).toBeLessThan(100);
  await userEvent.keyboard("{Tab}");
  expect(document.activeElement?.textContent).toMatch(/trace 29/);
});

import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { DiagnosticsDialog } from "./DiagnosticsDialog.tsx";
import "../../shared/ui/design.css";

afterEach(() => vi.unstubAllGlobals());

const button = (name: string) => page.getByRole("button", { name, exact: true });

async function open(traces: readonly object[]) {
  vi.stubGlobal("fetch", async () => Response.json(traces));
  return render(
    <EmbeddedTextsProvider texts={await loadEmbeddedTexts("english")}>
      <div style={{ display: "flex", blockSize: 400 }}>
        <DiagnosticsDialog hostContainer={{ onCalloutCancel: vi.fn() }} />
      </div>
    </EmbeddedTextsProvider>,
  );
}

test("rows that the user copies contain the trace ids", async () => {
  await open([{ traceId: "a1", operationName: "Open", duration: 12 }]);
  await expect.element(button("a1")).toBeVisible();
  getSelection()?.selectAllChildren(page.getByRole("row").nth(1).element());
  expect(String(getSelection())).toContain("a1\tOpen\t12");
});

test("of 3,000 traces, only the visible rows and the focused one are in the page", async () => {
  const traces = Array.from({ length: 3000 }, (_, index) => ({ traceId: `trace ${index}` }));
  const { container } = await open(traces);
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

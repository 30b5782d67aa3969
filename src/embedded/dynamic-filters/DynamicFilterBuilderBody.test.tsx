import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { createView } from "../host/createView.ts";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { DynamicFilterBuilderBody, DynamicFilterState } from "./DynamicFilterBuilderBody.tsx";
import type { FilterHost } from "./FilterHost.ts";

const texts = await loadEmbeddedTexts("english");

afterEach(() => vi.unstubAllGlobals());

const answers: Readonly<Record<string, unknown>> = {
  availablekeys: [{ keyId: 1, value: "1", label: "Store" }],
  measures: [{ options: [{ value: "1", label: "Sales", availableIn: [1] }] }],
  apply: {},
  save: { filterId: 5 },
};

async function openDialog(host: Partial<FilterHost> = {}) {
  const server = vi.fn(async (address: string, _: RequestInit) =>
    Response.json(answers[address.replace(/\?.*/, "").split("/").at(-1) ?? ""]),
  );
  vi.stubGlobal("fetch", server);
  vi.stubGlobal("RuntimeConfig", { getAPIUrl: (path: string) => path, getSID: () => "7" });
  const closeView = vi.fn();
  const view = (
    <EmbeddedTextsProvider texts={texts}>
      {createView(DynamicFilterState, { closeView, ...host }, <DynamicFilterBuilderBody />)}
    </EmbeddedTextsProvider>
  );
  return { server, closeView, ...(await render(view)) };
}

const values = page.getByRole("textbox", { name: "Value" });

test("the user can add, delete and apply rules with the keyboard alone", async () => {
  const { server, closeView } = await openDialog();
  await expect.element(values).toHaveValue("1");
  await userEvent.keyboard("{Tab}{Tab}{Tab}{Enter}");
  await expect.poll(() => values.elements().length).toBe(2);
  const second = page.getByRole("group", { name: "2" });
  await expect.element(second.getByRole("combobox", { name: "Measure" })).toHaveFocus();
  // The focus is in the new rule. After it is deleted, the focus moves to the rule beside it.
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{Enter}");
  await expect.poll(() => values.elements().length).toBe(1);
  await userEvent.keyboard("{Tab}{Tab}{Tab}{Backspace}9000000{Enter}");
  await expect.poll(() => closeView.mock.calls.length).toBe(1);
  expect(JSON.parse(String(server.mock.lastCall?.[1].body))).toMatchObject({
    dynamicFilterData: { criteria: { operands: [{ right: { value: "9,000,000" } }] } },
  });
});

test("in a stored filter, the focus skips the disabled key, and Escape closes the dialog", async () => {
  const { closeView } = await openDialog({
    existingDynamicFilter: { filterId: 1, cubeId: 1, keyDimension: { keyId: 1 } },
  });
  await expect.element(page.getByRole("button", { name: "AND" })).toHaveFocus();
  await hand.press("Escape");
  expect(closeView).toHaveBeenCalledOnce();
});

test("after saving, the user can leave without a question, unless there are new changes", async () => {
  const onSaved = vi.fn();
  const { closeView } = await openDialog({
    onSaveDynamicFilterButtonClick: (body, save) => void save(body, onSaved),
  });
  await userEvent.type(values, "0");
  await hand.click(page.getByRole("button", { name: "Save" }));
  await userEvent.type(values, "0");
  await hand.press("Escape");
  await hand.click(page.getByRole("button", { name: "Keep Editing" }));
  expect(closeView).not.toHaveBeenCalled();
  await hand.click(page.getByRole("button", { name: "Save" }));
  await expect.poll(() => onSaved.mock.calls.length).toBe(2);
  await hand.click(page.getByRole("button", { name: "Cancel" }));
  await expect.poll(() => closeView.mock.calls.length).toBe(1);
});

test("a filter with a long name doesn't cover the field beside it", async () => {
  const filterItems = [
    { keyId: 1, name: "Stores that were opened since the last spring ".repeat(4) },
  ];
  await openDialog({ existingDynamicFilter: { filterId: 1, filterItems } });
  await hand.click(page.getByRole("button", { name: "Advanced Options" }));
  const edgeOf = (part: string, side: "left" | "right") =>
    document.querySelector(part)?.getBoundingClientRect()[side];
  const next = edgeOf(".embedded-select-multi-select-container", "left");
  expect(edgeOf(".pillbox-container", "right")).toBeLessThan(next ?? 0);
});

test("the page may pass null instead of empty lists", async () => {
  const nothing = {
    availableCubeOptions: null,
    existingWidgetFiltersList: null,
    existingDashboardFiltersList: null,
    useDashboardFilters: true,
  };
  await openDialog(nothing as never);
  await hand.click(page.getByRole("button", { name: "Advanced Options" }));
  await expect.element(page.getByRole("button", { name: "Cancel" })).toBeVisible();
});

test("if the page removes the dialog while a filter is being applied, a late answer doesn't close it again", async () => {
  const { server, closeView, unmount } = await openDialog();
  await expect.element(values).toHaveValue("1");
  let answer = (_: Response) => {};
  server.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  await hand.click(page.getByRole("button", { name: "Apply" }));
  await unmount();
  answer(Response.json({}));
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(closeView).not.toHaveBeenCalled();
});

test("if the page keeps the dialog open, Cancel, Escape and Apply request again to close it", async () => {
  const { closeView } = await openDialog();
  await expect.element(values).toHaveValue("1");
  await hand.click(page.getByRole("button", { name: "Cancel" }));
  await hand.press("Escape");
  await hand.click(page.getByRole("button", { name: "Apply" }));
  await expect.poll(() => closeView.mock.calls.length).toBe(3);
});

test("the user can leave without a question while a filter is being applied, and afterwards", async () => {
  const { server, closeView } = await openDialog();
  await userEvent.type(values, "0");
  let answer = (_: Response) => {};
  server.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  await hand.click(page.getByRole("button", { name: "Apply" }));
  await hand.press("Escape");
  expect(closeView).toHaveBeenCalledOnce();
  const isPageFree = () => dispatchEvent(new Event("beforeunload", { cancelable: true }));
  // The browser must warn before the page is closed, because the request could be lost.
  expect(isPageFree()).toBe(false);
  answer(Response.json({}));
  await expect.poll(isPageFree).toBe(true);
  await hand.press("Escape");
  expect(closeView).toHaveBeenCalledTimes(2);
});

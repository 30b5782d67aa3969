import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { lazyView } from "../window/lazyView.tsx";
import { QuickActionPicker } from "./QuickActionPicker.tsx";
import { QuickActionState } from "./QuickActionState.tsx";

const texts = await loadEmbeddedTexts("english");
const quickActions = [
  { key: "CLEAR_WORKSPACE", label: "Clear Workspace", group: "Dashboard" },
  {
    key: "ADD_MEASURE",
    label: "Add Measures",
    group: "Widget",
    isParameterized: true,
    isMultiSelect: true,
    apiFetch: "/list",
    apiSubmit: "/submit",
  },
];
const open = {
  key: "OPEN_DASHBOARD",
  label: "Open",
  isParameterized: true,
  apiFetch: "/dashboards",
};
const slow = { key: "CREATE_WIDGET", label: "Pie", group: "Create Widget", apiSubmit: "/slow" };
const answers: Readonly<Record<string, object>> = {
  "/api/quickactions/list": { quickActions: [...quickActions, open, slow] },
  "/dashboards": [{ displayPath: "Sales" }],
  "/list": { measures: [{ name: "Sales" }, { name: "Plan" }, { name: "Units" }] },
  "/submit": { id: 1 },
};

afterEach(() => vi.unstubAllGlobals());

test("the user can select and run an action with the keyboard alone", async () => {
  const submitted: unknown[] = [];
  vi.stubGlobal("fetch", async (address: string, { body }: { body: string }) => {
    if (address === "/submit") submitted.push(JSON.parse(body).measures);
    return Response.json(answers[address]);
  });
  const hostApi = { setMainPanelMasked: vi.fn() };
  const onClose = vi.fn();
  const app = { dashboardSessionId: "7", widgetId: 1 };
  const draw = (dialogClosed: boolean) => (
    <EmbeddedTextsProvider texts={texts}>
      <QuickActionState app={app} dialogClosed={dialogClosed} onClose={onClose}>
        <QuickActionPicker hostApi={hostApi} />
      </QuickActionState>
    </EmbeddedTextsProvider>
  );
  const { rerender } = await render(draw(false));
  await expect.element(page.getByRole("option", { name: "Clear Workspace" })).toBeVisible();
  const field = page.getByRole("combobox", { name: "Action" }).element();
  // The highlighted option, which screen readers announce.
  const current = () =>
    document.getElementById(String(field.getAttribute("aria-activedescendant")));
  await expect.poll(() => current()?.role).toBe("option");
  await hand.press(..."meas");
  expect(field.clientWidth, "all that was typed can be read").toBeGreaterThanOrEqual(
    field.scrollWidth,
  );
  await hand.press("Enter");
  await expect.element(page.getByRole("option", { name: "Units" })).toBeVisible();
  // While the list is open, Enter selects another value.
  await hand.press("Enter");
  await expect.element(page.getByText("Apply (1)")).toBeVisible();
  await hand.press("Enter");
  await expect.element(page.getByText("Apply (2)")).toBeVisible();
  expect(submitted).toEqual([]);
  await hand.press("Escape", "Enter");
  await expect.poll(() => onClose.mock.calls.length).toBe(1);
  expect(submitted).toEqual([[{ name: "Sales" }, { name: "Plan" }]]);

  // Neither Tab nor a space selects an action, and the focus stays in the picker.
  await rerender(draw(true));
  await rerender(draw(false));
  await hand.press("Tab");
  await hand.press(" ");
  await expect.element(page.getByRole("combobox", { name: "Action" })).toHaveFocus();
  expect(onClose).toHaveBeenCalledTimes(1);

  await rerender(draw(true));
  expect(hostApi.setMainPanelMasked).toHaveBeenLastCalledWith(false);
  await rerender(draw(false));
  // The picker has started again, so one Escape closes it.
  await expect.element(page.getByRole("combobox", { name: "Action" })).toHaveFocus();
  await hand.press("Escape");
  expect(onClose).toHaveBeenCalledTimes(2);
});

test("the page may redraw the picker with another `hostApi` while an action is running", async () => {
  const submitted: unknown[] = [];
  vi.stubGlobal("fetch", async (address: string, { body }: { body: string }) => {
    if (address === "/submit") submitted.push(JSON.parse(body).measures);
    return Response.json(answers[address]);
  });
  const onClose = vi.fn();
  const dispatchedAction = { key: "ADD_MEASURE", measures: ["Plan"] };
  const draw = () => (
    <EmbeddedTextsProvider texts={texts}>
      <QuickActionState dispatchedAction={dispatchedAction} onClose={onClose}>
        <QuickActionPicker hostApi={{ selectWidget }} />
      </QuickActionState>
    </EmbeddedTextsProvider>
  );
  const selectWidget = async (_id?: unknown, onSelected?: () => void) => {
    await (await drawn).rerender(draw());
    onSelected?.();
  };
  const drawn = render(draw());
  await expect.poll(() => onClose.mock.calls.length).toBe(1);
  expect(submitted).toEqual([[{ name: "Plan" }]]);
});

test("Escape closes the picker while an action is running", async () => {
  vi.stubGlobal("fetch", async (address: string) =>
    address === "/slow" ? new Promise(() => {}) : Response.json(answers[address]),
  );
  const onClose = vi.fn();
  await render(
    <EmbeddedTextsProvider texts={texts}>
      <QuickActionState onClose={onClose}>
        <QuickActionPicker />
      </QuickActionState>
    </EmbeddedTextsProvider>,
  );
  await hand.click(page.getByRole("option", { name: "Pie" }));
  await expect.element(page.getByRole("option", { name: "Pie" })).not.toBeInTheDocument();
  await hand.press("Escape");
  expect(onClose).toHaveBeenCalledOnce();
});

test("if the page removes the picker while a dashboard is loading, that dashboard doesn't open", async () => {
  let answer = (_: Response) => {};
  const opening = new Promise<Response>((resolve) => {
    answer = resolve;
  });
  vi.stubGlobal("fetch", async (address: string) =>
    address in answers ? Response.json(answers[address]) : opening,
  );
  const hostApi = { openDashboardCallback: vi.fn() };
  const { unmount } = await render(
    <EmbeddedTextsProvider texts={texts}>
      <QuickActionPicker hostApi={hostApi} />
    </EmbeddedTextsProvider>,
  );
  await hand.click(page.getByRole("option", { name: "Open" }));
  await hand.click(page.getByRole("option", { name: "Sales" }));
  await unmount();
  answer(Response.json({ id: 1 }));
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(hostApi.openDashboardCallback).not.toHaveBeenCalled();
});

test("Escape closes the picker if its code could not be loaded", async () => {
  const load = vi.fn(() => Promise.reject<{ Picker: () => null }>(new TypeError()));
  const Picker = lazyView(load, "Picker");
  const onClose = vi.fn();
  const draw = (dialogClosed: boolean) => (
    <EmbeddedTextsProvider texts={texts}>
      <QuickActionState dialogClosed={dialogClosed} onClose={onClose}>
        <Picker />
      </QuickActionState>
    </EmbeddedTextsProvider>
  );
  const { rerender } = await render(draw(true));
  await expect.poll(() => document.body.textContent).toContain("Try Again");
  await rerender(draw(false));
  await hand.press("Escape");
  expect(onClose).toHaveBeenCalledOnce();
});

import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { loadPageTexts } from "../text/pageTexts.ts";
import { AppState, useAppState } from "./AppState.tsx";
import type { HostApi } from "./HostApi.ts";

await loadPageTexts();

function View({ take }: { take: (state: ReturnType<typeof useAppState>) => void }) {
  take(useAppState());
  return null;
}

/** Renders a view. `draw` renders it again with other properties, and `look` returns its current state. */
async function mount(hostApi: HostApi, selectedWidgetId?: number | string) {
  let state: ReturnType<typeof useAppState> | undefined;
  const take = (next: ReturnType<typeof useAppState>) => {
    state = next;
  };
  const page = (api: HostApi, id: number | string | undefined, name: string) => (
    <AppState
      hostApi={api}
      selectedWidgetId={id}
      dashboardRecord={{ get: () => name, getPath: () => name }}
    >
      <View take={take} />
    </AppState>
  );
  const { rerender } = await render(page(hostApi, selectedWidgetId, "first"));
  const draw = (api: HostApi, id?: number | string) => rerender(page(api, id, "later"));
  const look = () => {
    if (!state) throw new Error("The view has not been drawn.");
    return state;
  };
  return { draw, look };
}

function playPage(data: Record<string, unknown>): void {
  globalThis.RuntimeConfig = {
    getInitData: () => ({ get: (field) => data[field], getPath: (path) => data[path] }),
    getAPIUrl: (path) => `https://example.com/${path}`,
    getRelativePageUrl: () => "",
    getSID: () => "7",
  };
}

beforeEach(() => playPage({}));
afterEach(() => {
  vi.unstubAllGlobals();
  globalThis.RuntimeConfig = undefined;
});

test("the first host object and record stay in use, and a changed selection is passed on once", async () => {
  const first = { selectWidget: vi.fn(), embeddedResize: vi.fn() };
  const later = { selectWidget: vi.fn(), embeddedResize: vi.fn() };
  const { draw, look } = await mount(first, 5);
  await draw(later, "5");
  expect(first.selectWidget).not.toHaveBeenCalled();
  await draw(later, 6);
  look().invokeApi("embeddedResize", 300, 200);
  expect(first.selectWidget.mock.calls).toEqual([[6]]);
  expect(first.embeddedResize.mock.calls).toEqual([[300, 200]]);
  expect(later.selectWidget).not.toHaveBeenCalled();
  expect(look().view.selectedWidgetId).toBe(6);
  expect(look().dashboardRecord?.get("name")).toBe("first");
});

test.each([{}, { embeddedResize: "300px" }])(
  "a missing or unusable method of the host page is ignored: %j",
  async (hostApi) => {
    const { look } = await mount(hostApi as HostApi);
    expect(() => look().invokeApi("embeddedResize", 300, 200)).not.toThrow();
  },
);

test("if a method of the host page fails, the error is reported and the view stays", async () => {
  const report = vi.fn();
  vi.stubGlobal("reportError", report);
  const failure = new Error("The page has no such widget.");
  const host = {
    selectWidget() {
      throw failure;
    },
  };
  const { draw, look } = await mount(host, 5);
  await draw(host, 6);
  expect(look().view.selectedWidgetId).toBe(6);
  expect(report).toHaveBeenCalledExactlyOnceWith(failure);
});

test.each([
  [false, "cancel", [9]],
  [true, "cancel", []],
  [true, "ok", [9]],
])(
  "a widget is closed; confirmation required: %j, the user's answer: %s",
  async (confirmClose, answer, removed) => {
    playPage({ "userPreferences.confirmClose": confirmClose });
    const messages: string[] = [];
    const ids: unknown[] = [];
    const selectWidget = vi.fn();
    vi.stubGlobal("orvane", {
      GlobalEvents: {
        fireEvent(_: "confirm", { msg, fn }: { msg: string; fn(button: string): void }) {
          messages.push(msg);
          fn(answer);
        },
      },
    });
    const { look } = await mount({
      selectWidget,
      removeWidget: (id, onRemoved) => {
        ids.push(id);
        onRemoved();
      },
    });
    look().view.closeWidget(9);
    expect(messages).toEqual(confirmClose ? ["Are you sure you want to close this widget?"] : []);
    expect(ids).toEqual(removed);
    expect(selectWidget.mock.calls).toEqual(removed.map(() => []));
  },
);

test("a confirmation in the previous dashboard closes no widget in the next one", async () => {
  playPage({ "userPreferences.confirmClose": true });
  const fireEvent = vi.fn();
  vi.stubGlobal("GlobalEvents", { fireEvent });
  const removeWidget = vi.fn();
  const { look } = await mount({ removeWidget });
  look().view.closeWidget(9);
  vi.stubGlobal("RuntimeConfig", { ...globalThis.RuntimeConfig, getSID: () => "next" });
  fireEvent.mock.lastCall?.[1].fn("ok");
  expect(removeWidget).not.toHaveBeenCalled();
});

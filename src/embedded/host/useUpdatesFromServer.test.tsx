import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { useUpdatesFromServer } from "./useUpdatesFromServer.ts";

class FakeStream {
  static opened: FakeStream[] = [];
  readonly close = vi.fn();
  onmessage?: (event: { data: string }) => void;
  onerror?: () => void;

  readonly address: string;
  readonly takesCookies: boolean | undefined;

  constructor(address: string, options?: EventSourceInit) {
    this.address = address;
    this.takesCookies = options?.withCredentials;
    FakeStream.opened.push(this);
  }
}

let sid = "7";

function playPage(dataStreaming: boolean): void {
  vi.stubGlobal("EventSource", FakeStream);
  FakeStream.opened = [];
  sid = "7";
  globalThis.RuntimeConfig = {
    getRelativePageUrl: () => "",
    getInitData: () => ({
      get: () => undefined,
      getPath: (path) => path === "serverFeatures.dataStreaming" && dataStreaming,
    }),
    getAPIUrl: (path) => `/server/${path}`,
    getSID: () => sid,
  };
}

afterEach(() => {
  globalThis.RuntimeConfig = undefined;
  vi.unstubAllGlobals();
});

const invokeApi = vi.fn();

function View(_: { number: number }) {
  useUpdatesFromServer(invokeApi);
  return null;
}

test("new data reaches the host page until another dashboard opens or the view is unmounted", async () => {
  playPage(true);
  const { rerender, unmount } = await render(<View number={1} />);
  const [first] = FakeStream.opened;
  first?.onmessage?.({ data: '{"widgets":[]}' });
  expect(first).toMatchObject({ address: "/server/api/dashboards/7/stream", takesCookies: true });
  expect(invokeApi.mock.calls).toEqual([["handleWidgetResponse", { widgets: [] }]]);
  sid = "8";
  first?.onmessage?.({ data: '{"widgets":[]}' });
  expect(invokeApi).toHaveBeenCalledOnce();
  await rerender(<View number={2} />);
  expect(first?.close).toHaveBeenCalled();
  expect(FakeStream.opened[1]?.address).toBe("/server/api/dashboards/8/stream");
  await unmount();
  expect(FakeStream.opened[1]?.close).toHaveBeenCalled();
});

test("a stream that fails is closed and not opened again", async () => {
  playPage(true);
  const report = vi.fn();
  vi.stubGlobal("reportError", report);
  const { rerender } = await render(<View number={1} />);
  FakeStream.opened[0]?.onerror?.();
  await rerender(<View number={2} />);
  expect(FakeStream.opened.map(({ close }) => close.mock.calls.length)).toEqual([1]);
  expect(String(report.mock.calls[0])).toContain("EventSource failed:");
});

test("if the server has no event stream, none is opened", async () => {
  playPage(false);
  await render(<View number={1} />);
  expect(FakeStream.opened).toEqual([]);
});

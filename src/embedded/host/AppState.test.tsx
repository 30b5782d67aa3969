import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { AppState, useInvokeApi } from "./AppState.tsx";

function Resizer() {
  const invokeApi = useInvokeApi();
  return (
    <button type="button" onClick={() => invokeApi("embeddedResize", 300, 200)}>
      Resize
    </button>
  );
}

test("the first host is asked for what it has, and told of another selection once", async () => {
  const first = { selectWidget: vi.fn(), embeddedResize: vi.fn() };
  const later = { selectWidget: vi.fn(), embeddedResize: vi.fn() };
  const draw = (hostApi: object, id: number | string) => (
    <AppState hostApi={hostApi} selectedWidgetId={id}>
      <Resizer />
    </AppState>
  );
  const { rerender, getByText } = await render(draw(first, 5));
  await rerender(draw(later, "5"));
  expect(first.selectWidget).not.toHaveBeenCalled();
  await rerender(draw(later, 6));
  await getByText("Resize").click();
  expect(first.selectWidget.mock.calls).toEqual([[6]]);
  expect(first.embeddedResize.mock.calls).toEqual([[300, 200]]);
  expect(later.selectWidget).not.toHaveBeenCalled();
});

test.each([{}, { embeddedResize: "300px" }])("a host with %j is not asked", async (hostApi) => {
  const { getByText } = await render(
    <AppState hostApi={hostApi as object}>
      <Resizer />
    </AppState>,
  );
  const failed = vi.fn();
  window.addEventListener("error", failed, { once: true });
  await getByText("Resize").click();
  expect(failed).not.toHaveBeenCalled();
});

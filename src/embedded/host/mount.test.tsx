import { useEffect, useId, useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { DynamicLayout } from "../dynamic-layout/DynamicLayout.tsx";
import { AppState } from "./AppState.tsx";
import { mount, unmount } from "./mount.tsx";

const addElement = () => document.body.appendChild(document.createElement("section"));
afterEach(() => document.body.replaceChildren());

type Props = { name: string; onShown?: () => void; onEnd?: () => void };

function Counter({ name, onShown, onEnd }: Props) {
  const [count, setCount] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the first functions are called.
  useEffect(() => {
    onShown?.();
    return onEnd;
  }, []);
  return (
    <button type="button" onClick={() => setCount(count + 1)}>
      {name} {count}
    </button>
  );
}

test("a view keeps its state until it is unmounted, even if the page has emptied its element", async () => {
  const [first, second] = [addElement(), addElement()];
  mount(<Counter name="Sales" />, first);
  mount(<Counter name="Margin" />, second);
  await page.getByText("Sales 0").click();
  await page.getByText("Sales 1").click();
  first.replaceChildren();
  mount(<Counter name="Plan" />, first);
  await expect.element(page.getByText("Plan 2")).toBeVisible();
  await expect.element(page.getByText("Margin 0")).toBeVisible();
  unmount(first);
  mount(<Counter name="Plan" />, first);
  await expect.element(page.getByText("Plan 0")).toBeVisible();
});

function Field() {
  return <input id={useId()} />;
}

test("the ids in a view differ from those that the page's own React creates", async () => {
  mount(<Field />, addElement());
  await expect.element(page.getByRole("textbox")).toBeVisible();
  // React's default prefix for ids.
  expect(page.getByRole("textbox").element().id).not.toMatch(/^_r_/);
});

test("a view can be unmounted before it appears and while it is mounting", async () => {
  const complain = vi.spyOn(console, "error");
  const element = addElement();
  const [never, shown, ended] = [vi.fn(), vi.fn(), vi.fn()];
  mount(<Counter name="Never" onShown={never} />, element);
  unmount(element);
  // The view calls the page while it is mounting, and the page then unmounts it.
  mount(
    <Counter
      name="Sales"
      onShown={() => {
        shown();
        unmount(element);
      }}
      onEnd={ended}
    />,
    element,
  );
  await expect.poll(() => ended.mock.calls.length).toBeGreaterThan(0);
  expect(ended).toHaveBeenCalledTimes(shown.mock.calls.length);
  expect(never).not.toHaveBeenCalled();
  expect(element.childElementCount).toBe(0);
  unmount(element);
  expect(complain).not.toHaveBeenCalled();
});

test("a view inside a widget of a grid keeps its state when the grid is redrawn", async () => {
  const [outer, inner] = [addElement(), document.createElement("div")];
  outer.style.height = "400px";
  const draw = (title: string) => {
    const renderable = { title, getEl: () => inner };
    const widgets = [{ key: "1", renderable }];
    const configs = [{ name: "desktop", rowHeight: 100 }];
    mount(
      <AppState>
        <DynamicLayout
          breakpointConfigs={configs}
          cols={{ desktop: 1 }}
          widgets={widgets}
          levelDetails={{ level: 1 }}
        />
      </AppState>,
      outer,
    );
  };
  draw("Sales");
  mount(<Counter name="Inside" />, inner);
  await page.getByText("Inside 0").click();
  draw("Margin");
  await expect.element(page.getByText("Inside 1")).toBeVisible();
  unmount(outer);
  await expect.element(page.getByText("Inside 1")).not.toBeInTheDocument();
  unmount(inner);
});

test("a view keeps its scroll position when the page moves its element", async () => {
  const [first, second] = [addElement(), addElement()];
  mount(<textarea defaultValue={"Sales\n".repeat(99)} />, first);
  await expect.element(page.getByRole("textbox")).toBeVisible();
  const field = page.getByRole("textbox").element();
  const scrolled = new Promise((resolve) => field.addEventListener("scroll", resolve));
  field.scrollTo(0, 700);
  await scrolled;
  second.append(first);
  expect(field.scrollTop).toBe(0);
  await expect.poll(() => field.scrollTop).toBe(700);
});

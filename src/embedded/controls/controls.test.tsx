import { useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../tests/hand.ts";
import { contrastRatio, parseColor } from "../../shared/charts/colors.ts";
import { EmbeddedTextsProvider } from "../text/EmbeddedTextsContext.tsx";
import { loadEmbeddedTexts } from "../text/embeddedTexts.ts";
import { Button } from "./Button.tsx";
import { ContextMenu } from "./ContextMenu.tsx";
import { ButtonStyleRadios, type RadioOption } from "./choices/ButtonStyleRadios.tsx";
import { type CheckItem, CheckList } from "./choices/CheckList.tsx";
import { SegmentedButton } from "./choices/SegmentedButton.tsx";
import { MultiSelect, Select } from "./choices/Select.tsx";
import { SearchBox } from "./fields/SearchBox.tsx";
import { TextArea } from "./fields/TextArea.tsx";
import { TextBox } from "./fields/TextBox.tsx";
import { IconButton } from "./IconButton.tsx";
import { LoadingMask } from "./LoadingMask.tsx";
import { PillBox } from "./lists/PillBox.tsx";
import { PlainTextContentView } from "./PlainTextContentView.tsx";
import "../../shared/ui/design.css";
import "../styles/design.css";

const texts = await loadEmbeddedTexts("english");
const draw = (view: React.ReactNode) =>
  render(<EmbeddedTextsProvider texts={texts}>{view}</EmbeddedTextsProvider>);
const nothing = () => {};

test("plain text shows the text of markup, and runs no scripts in it", async () => {
  const ran = vi.fn();
  vi.stubGlobal("ran", ran);
  await draw(
    <PlainTextContentView
      content={'<b>1 &lt; 2</b><img src="x:" onerror="ran()"><script>ran()</script>'}
    />,
  );
  await expect.element(page.getByText("1 < 2")).toHaveTextContent(/^1 < 2$/);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(ran).not.toHaveBeenCalled();
  vi.unstubAllGlobals();
});

test.each([
  ["one<div>two</div><div><br></div><div>three</div>", "one\ntwo\n\nthree"],
  ["<ul>\n  <li><p>a\n b</p></li>\n  <li>c</li>\n</ul>", "a b\nc"],
  ["<table><tr><td>1</td><td>2</td></tr></table>", "1\t2"],
])("plain text has the same lines as the markup %j", async (content, text) => {
  const { container } = await draw(<PlainTextContentView content={content} />);
  expect(container.textContent).toBe(text);
});

test("a text that a script of the page writes into a field is passed to the caller", async () => {
  const write = vi.fn();
  await draw(
    <>
      <TextBox value="" onChange={write} />
      <TextArea value="" onChange={write} />
      <SearchBox placeHolder="Search" searchHandler={write} />
    </>,
  );
  const fields = document.querySelectorAll("input, textarea");
  for (const [index, field] of fields.entries()) {
    Object.assign(field, { value: `text ${index}` });
    field.dispatchEvent(new InputEvent("input", { bubbles: true }));
  }
  expect(write.mock.calls.flat()).toEqual(["text 0", "text 1", "text 2"]);
});

test("removing a pill passes the caller's own object, and a click elsewhere opens the selection", async () => {
  const pills = [
    { text: "Region", id: 1 },
    { text: "Region", id: 2 },
  ];
  const [remove, open] = [vi.fn(), vi.fn()];
  await draw(
    <PillBox
      pills={pills}
      actionLabel="Filters"
      actionHandler={open}
      removeHandler={remove}
      clearHandler={nothing}
    />,
  );
  await page.getByRole("button", { name: "Clear: Region" }).nth(1).click();
  expect(remove.mock.calls[0]?.[0]).toBe(pills[1]);
  await expect.element(page.getByRole("button", { name: "Clear: Region" }).first()).toBeVisible();
  expect(open).not.toHaveBeenCalled();
  // A click anywhere else in the field opens the selection, as in a select box.
  await hand.click(page.getByText("Region").first());
  expect(open).toHaveBeenCalledOnce();
});

test("the keyboard selects one option in a `Select`, and several in a `MultiSelect`", async () => {
  const options = ["Benelux", "France", "Iberia"].map((name) => ({ value: name, label: name }));
  const choose = vi.fn();
  const chooseAll = vi.fn();
  await draw(
    <>
      <Select label="One" options={options} initialValue="Iberia" onSelectionChange={choose} />
      <MultiSelect
        label="More"
        options={options}
        value={options.slice(0, 1)}
        onSelectionChange={chooseAll}
      />
    </>,
  );
  await expect.element(page.getByText("Iberia")).toBeVisible();
  await userEvent.keyboard("{Tab}fra{Enter}{Tab}ib{Enter}");
  expect(choose.mock.calls).toEqual([[options[1]]]);
  expect(chooseAll.mock.calls[0]?.[0]).toEqual([options[0], options[2]]);
});

test("Tab selects the option that was typed, and selects no other one in a `MultiSelect`", async () => {
  const options = ["Benelux", "France", "Iberia"].map((name) => ({ value: name, label: name }));
  const choose = vi.fn();
  const chooseAll = vi.fn();
  await draw(
    <>
      <Select label="One" options={options} onSelectionChange={choose} />
      <MultiSelect label="More" options={options} value={[]} onSelectionChange={chooseAll} />
      <Select label="Last" options={options} />
    </>,
  );
  await userEvent.keyboard("{Tab}fra{Tab}ib{Tab}");
  await expect.element(page.getByRole("combobox", { name: "Last" })).toHaveFocus();
  expect(choose.mock.calls).toEqual([[options[1]]]);
  expect(chooseAll.mock.calls.map(([chosen]) => chosen)).toEqual([[options[2]]]);
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{ArrowDown}{Enter}{Tab}");
  await expect.element(page.getByRole("combobox", { name: "Last" })).toHaveFocus();
  expect(chooseAll).toHaveBeenCalledTimes(2);
});

const REGIONS = ["Benelux", "France", "Iberia"].map((name) => ({ value: name, label: name }));

function RegionChoice() {
  const [value, setValue] = useState<readonly (typeof REGIONS)[number][]>(REGIONS.slice(0, 1));
  return (
    <MultiSelect label="Region" options={REGIONS} value={value} onSelectionChange={setValue} />
  );
}

test.each([
  ["=", ">", "="],
  ["=", ">=", "="],
  ["≠", ">", "≠"],
  ["plan", "Plan reached", "Plan"],
  ["pla", ">", "Above plan"],
  ["reached plan", ">", "Plan reached"],
])(
  "after the user types %s while %s is selected, Enter selects %s",
  async (typed, before, after) => {
    const names = [">", ">=", "=", "≠", "Above plan", "Plan reached", "Plan"];
    const options = names.map((name) => ({ value: name, label: name }));
    const onSelectionChange = vi.fn();
    await draw(
      <Select
        label="Rule"
        options={options}
        initialValue={before}
        onSelectionChange={onSelectionChange}
      />,
    );
    await userEvent.click(page.getByRole("combobox", { name: "Rule" }));
    await userEvent.keyboard(`${typed}{Enter}`);
    expect(onSelectionChange.mock.lastCall?.[0].value).toBe(after);
  },
);

test("in German pages, screen readers announce found, selected and removed options in German", async () => {
  await render(
    <EmbeddedTextsProvider texts={await loadEmbeddedTexts("german")}>
      <RegionChoice />
    </EmbeddedTextsProvider>,
  );
  const said = page.getByRole("log");
  const steps = [
    ["{Tab}{ArrowDown}", ""],
    // "Benelux" is already selected, so the list no longer contains it.
    ["ben", "Keine Ergebnisse für diese Suche gefunden."],
    ["{Backspace}{Backspace}{Backspace}ib", "Treffer: 1"],
    ["x", "Keine Ergebnisse für diese Suche gefunden."],
    ["{Backspace}{Enter}", "Iberia"],
    ["{Escape}{ArrowLeft}{ArrowLeft}", "IberiaBenelux"],
    ["{Backspace}", "Entfernt: Benelux"],
  ] as const;
  for (const [keys, text] of steps) {
    await userEvent.keyboard(keys);
    await expect.poll(() => said.element().textContent, { message: keys }).toBe(text);
  }
  await expect.element(page.getByRole("button", { name: "Entfernen: Iberia" })).toBeVisible();
});

test.each([
  { text: texts.NO_DATA_AVAILABLE },
  { isLoading: true, text: texts.LOADING },
  { failure: "There is no line.", text: "There is no line." },
])("screen readers announce why a list is empty: $text", async ({ text, ...state }) => {
  await draw(<Select label="One" options={[]} {...state} />);
  await userEvent.keyboard("{Tab}{ArrowDown}");
  await expect.poll(() => page.getByRole("log").element().textContent).toBe(text);
});

test("a focused list has a visible outline", async () => {
  await draw(<Select label="One" options={[]} className="reached" />);
  const control = () => document.querySelector(".reached > [class*=__control]") as Element;
  expect(getComputedStyle(control()).outlineStyle).toBe("none");
  await userEvent.keyboard("{Tab}");
  await expect.poll(() => getComputedStyle(control()).outlineStyle).toBe("solid");
});

test("a double click opens a list, as a single click does", async () => {
  const options = ["Benelux", "France"].map((name) => ({ value: name, label: name }));
  await draw(<Select label="One" options={options} initialValue="France" />);
  await userEvent.dblClick(page.getByText("France"), { force: true });
  await expect.element(page.getByRole("option", { name: "Benelux" })).toBeVisible();
});

test("a held Backspace deletes the typed text, but no selected options", async () => {
  const options = ["Benelux", "France", "Iberia"].map((name) => ({ value: name, label: name }));
  const choose = vi.fn();
  const value = options.slice(0, 2);
  await draw(
    <MultiSelect label="All" options={options} value={value} onSelectionChange={choose} />,
  );
  await hand.click(page.getByRole("combobox"));
  await hand.type("ib");
  await hand.hold("Backspace", 500);
  await expect.element(page.getByRole("combobox")).toHaveValue("");
  expect(choose).not.toHaveBeenCalled();
  await hand.press("Backspace");
  expect(choose.mock.lastCall?.[0]).toEqual(options.slice(0, 1));
});

test("Enter doesn't select an option that appeared below a resting pointer", async () => {
  const options = ["Benelux", "France", "Iberia"].map((name) => ({ value: name, label: name }));
  const choose = vi.fn();
  const list = (
    <Select label="One" options={options} onSelectionChange={choose} autoFocus defaultMenuIsOpen />
  );
  const { unmount } = await draw(list);
  await page.getByRole("option", { name: "Iberia" }).hover();
  await unmount();
  await draw(list);
  await expect.element(page.getByRole("option", { name: "Iberia" })).toBeVisible();
  await new Promise((resolve) => setTimeout(resolve, 200));
  await hand.press("Enter");
  expect(choose).toHaveBeenCalledWith(options[0]);
});

test("on an on-screen keyboard, Enter selects an option before the typed word is complete", async () => {
  const options = ["Benelux", "Iberia"].map((name) => ({ value: name, label: name }));
  const choose = vi.fn();
  await draw(<Select label="One" options={options} onSelectionChange={choose} />);
  await hand.tap(page.getByRole("combobox"));
  await hand.type("ibe");
  await hand.press("Enter");
  expect(choose).toHaveBeenCalledWith(options[1]);
});

test("an open list keeps its highlighted option when it is drawn again", async () => {
  const choose = vi.fn();
  const list = () => (
    <EmbeddedTextsProvider texts={texts}>
      <Select
        label="One"
        options={["Benelux", "France", "Iberia"].map((name) => ({ value: name, label: name }))}
        onSelectionChange={choose}
      />
    </EmbeddedTextsProvider>
  );
  const { rerender } = await render(list());
  await userEvent.keyboard("{Tab}{ArrowDown}{ArrowDown}");
  await rerender(list());
  await userEvent.keyboard("{Enter}");
  expect(choose).toHaveBeenCalledWith({ value: "France", label: "France" });
});

test.each([
  { how: "moved", style: { transform: "translate(60px, 80px)" } },
  { how: "zoomed", style: { zoom: 1.5 } },
])(
  "in a window that the page has $how, a list opens at its control and is not cut off",
  async ({ style }) => {
    const options = ["Benelux", "France", "Iberia"].map((name) => ({ value: name, label: name }));
    const choose = vi.fn();
    const frame = { ...style, inlineSize: 200, overflow: "hidden" };
    await draw(
      <div style={frame}>
        <Select label="One" options={options} onSelectionChange={choose} className="moved" />
      </div>,
    );
    await userEvent.keyboard("{Tab}{ArrowDown}");
    const boxOf = (element: Element | null) => element?.getBoundingClientRect() ?? new DOMRect();
    const control = boxOf(document.querySelector(".moved > [class*=__control]"));
    await expect
      .poll(() => boxOf(document.querySelector("[class*=__menu]")).left)
      .toBe(control.left);
    await page.getByRole("option", { name: "Iberia" }).click();
    expect(choose).toHaveBeenCalledWith(options[2]);
  },
);

async function openMenu(style: object, count: number, top: number) {
  const button = document.createElement("button");
  button.style.cssText = `position: fixed; inset: ${top}px auto auto 20px; inline-size: 40px`;
  document.body.append(button);
  const entries = Array.from({ length: count }, (_, index) => ({ text: `${index}`, act() {} }));
  const close = () => {};
  await draw(
    <div style={style}>
      <ContextMenu
        label="Sales"
        entries={entries}
        beside={button}
        onSelect={close}
        onClose={close}
      />
    </div>,
  );
  const { right, bottom, top: start } = button.getBoundingClientRect();
  button.remove();
  const readBox = () => page.getByRole("menu").element().getBoundingClientRect();
  return { readBox, right, bottom, start };
}

test("a menu opens beside its button in a zoomed part of the page", async () => {
  const { readBox, right, bottom } = await openMenu({ zoom: 1.5 }, 1, 90);
  const readGaps = () => [readBox().left - right, readBox().top - bottom].map(Math.round);
  await expect.poll(readGaps).toEqual([4, 4]);
});

test("a long menu opens upwards if there is no room below", async () => {
  const { readBox, start } = await openMenu({}, 20, innerHeight - 100);
  await expect.poll(() => Math.round(start - readBox().bottom)).toBe(4);
  const menu = page.getByRole("menu").element();
  expect(menu.scrollHeight).toBe(menu.clientHeight);
});

test("a list of thousands opens at the selected option, and draws only the options in view", async () => {
  const all = Array.from({ length: 3000 }, (_, index) => `Région ${index}`);
  const options = [{ label: "France", options: all.map((value) => ({ value, label: value })) }];
  const nameless = { value: "", label: null as never };
  const choose = vi.fn();
  await draw(
    <Select
      label="Regions"
      options={[...options, nameless]}
      initialValue="Région 2000"
      onSelectionChange={choose}
    />,
  );
  const drawn = page.getByRole("option");
  await userEvent.keyboard("{Tab}{ArrowDown}");
  const chosen = page.getByRole("option", { name: "Région 2000", exact: true });
  await expect.element(chosen).toBeInViewport();
  await userEvent.keyboard("{End}{ArrowUp}");
  const last = page.getByRole("option", { name: "Région 2999", exact: true });
  await expect.element(last).toBeInViewport();
  expect(drawn.elements().length).toBeLessThan(50);
  await userEvent.keyboard("region 1234{Enter}");
  expect(choose).toHaveBeenCalledWith({ value: "Région 1234", label: "Région 1234" });
});

type WidgetsProps = {
  items: readonly CheckItem[];
  onChange: (checked: readonly CheckItem[]) => void;
};

/** Passes a new array each time it is rendered. */
function Widgets({ items, onChange }: WidgetsProps) {
  const [count, setCount] = useState(0);
  const tell = (checked: readonly CheckItem[]) => {
    setCount(checked.length);
    onChange(checked);
  };
  return <CheckList label={`${count} Widgets`} items={[...items]} onChange={tell} />;
}

test("a check list reports all checked items, at any level of the tree", async () => {
  const items = [
    { id: 1, text: "Sales", checked: true },
    { id: 2, text: "Products" },
    { id: 3, text: "New ones", parentId: 2 },
    { id: 4, text: "Best sellers", parentId: 3 },
  ];
  const change = vi.fn();
  await draw(<Widgets items={items} onChange={change} />);
  await userEvent.click(page.getByRole("checkbox", { name: "Best sellers" }));
  await userEvent.keyboard("{Home} ");
  expect(change.mock.calls).toEqual([[[items[0], items[3]]], [[items[3]]]]);
});

test("only one of the button-style radios is selected, and a disabled button can't be pressed", async () => {
  const set = vi.fn();
  const press = vi.fn();
  const options: readonly RadioOption[] = ["all", "shared"].map((value) => ({
    value,
    name: "merge",
    icon: null,
    label: value,
    description: "",
    selected: value === "all",
  }));
  await draw(
    <>
      <ButtonStyleRadios label="Method" options={options} optionsSetter={set} />
      <Button ui="blue" text="OK" disabled handler={press} />
    </>,
  );
  await userEvent.click(page.getByRole("radio", { name: "shared" }));
  expect(set.mock.calls[0]?.[0].map(({ selected }: RadioOption) => selected)).toEqual([
    false,
    true,
  ]);
  await page.getByRole("button", { name: "OK" }).click({ force: true });
  expect(press).not.toHaveBeenCalled();
});

test.each<[control: string, make: (act: () => void) => React.ReactElement]>([
  ["a button", (act) => <Button ui="blue" text="Region" handler={act} />],
  [
    "an icon that deletes something",
    (act) => <IconButton src="trashcang.svg" label="Region" isDestructive onPress={act} />,
  ],
  [
    "the button that removes a pill",
    (act) => (
      <PillBox
        pills={[{ text: "Region" }, { text: "Store" }]}
        actionLabel="Filters"
        actionHandler={nothing}
        removeHandler={act}
        clearHandler={nothing}
      />
    ),
  ],
])(
  "a double click on %s counts as one click, but further quick clicks count separately",
  async (_, make) => {
    const act = vi.fn();
    await draw(make(act));
    const button = page.getByRole("button", { name: "Region" });
    await button.dblClick();
    expect(act).toHaveBeenCalledOnce();
    act.mockClear();
    await button.click({ clickCount: 4 });
    expect(act).toHaveBeenCalledTimes(3);
  },
);

test("in a high-contrast mode, the loading mask has the colours of the user's device", async () => {
  const features = [
    { name: "forced-colors", value: "active" },
    { name: "prefers-color-scheme", value: "dark" },
  ];
  await cdp().send("Emulation.setEmulatedMedia", { features });
  onTestFinished(async () => {
    await cdp().send("Emulation.setEmulatedMedia", { features: [] });
  });
  const { container } = await draw(<LoadingMask isShown />);
  const { backgroundColor, color } = getComputedStyle(container.firstElementChild as Element);
  expect([backgroundColor, color]).toEqual(["color(srgb 0 0 0 / 0.72)", "rgb(255, 255, 255)"]);
});

test("with more contrast, the edges of fields, the selected segment and hovered buttons stand out", async () => {
  const features = [{ name: "prefers-contrast", value: "more" }];
  await cdp().send("Emulation.setEmulatedMedia", { features });
  onTestFinished(async () => {
    await cdp().send("Emulation.setEmulatedMedia", { features: [] });
  });
  const segments = [
    { id: "tiles", icon: null, text: "Tiles" },
    { id: "list", icon: null, text: "List" },
  ];
  await draw(
    <>
      <TextBox value="" onChange={nothing} />
      <SegmentedButton segments={segments} label="View" onChange={nothing} />
      <Button ui="grey" text="Clear" />
    </>,
  );
  const contrast = (...colors: readonly string[]) => {
    const [one, other] = colors.map(parseColor);
    return one && other ? contrastRatio(one, other) : 0;
  };
  const field = page.getByRole("textbox").element().parentElement as Element;
  const { backgroundColor: inside, borderTopColor: edge } = getComputedStyle(field);
  expect(contrast(edge, inside)).toBeGreaterThan(3);
  const chosen = page.getByText("Tiles").element().parentElement as Element;
  const [ground, around] = [chosen, chosen.parentElement as Element].map(
    (element) => getComputedStyle(element).backgroundColor,
  );
  expect(contrast(ground ?? "", around ?? "")).toBeGreaterThan(2);
  const button = page.getByRole("button", { name: "Clear" });
  await button.hover();
  const { backgroundColor, color } = getComputedStyle(button.element());
  expect(contrast(color, backgroundColor)).toBeGreaterThan(7);
});

import { expect, test, vi } from "vitest";
import { Panel, type PanelPage } from "./Panel.ts";

type Editor = PanelPage & { isChanged: boolean };

function editor(name: string, more: Partial<PanelPage> = {}): Editor {
  return { name, isChanged: true, apply: vi.fn(() => true), discardChanges: vi.fn(), ...more };
}

/** Returns a page whose change the server has not answered yet. */
function slowEditor(name: string) {
  let answer = (_isApplied: boolean) => {};
  const answered = new Promise<boolean>((resolve) => {
    answer = resolve;
  });
  return { page: editor(name, { apply: vi.fn(() => answered) }), answer };
}

const unchanged = (name: string): Editor => ({ ...editor(name), isChanged: false });

test.each<[string, PanelPage["changesOnDismiss"], boolean, { open: boolean; sent: boolean }]>([
  ["applies the changes", undefined, true, { open: false, sent: true }],
  ["closes it if there are no changes", undefined, false, { open: false, sent: false }],
  ["discards the changes if the page says so", "drop", true, { open: false, sent: false }],
  ["keeps the changes of the page behind a picker", "wait", true, { open: true, sent: false }],
  ["discards the changes if the user agrees", async () => true, true, { open: false, sent: false }],
  [
    "keeps the changes if the user doesn't want to discard them",
    async () => false,
    true,
    { open: true, sent: false },
  ],
  ["closes it on a picker if there are no changes", "wait", false, { open: false, sent: false }],
])("a tap beside the panel %s", async (_, changesOnDismiss, isChanged, expected) => {
  const first = { ...editor("info"), isChanged };
  const panel = new Panel(first);
  panel.openPage({ name: "second", ...(changesOnDismiss && { changesOnDismiss }) });
  await panel.dismiss();
  expect({ open: panel.isOpen, sent: vi.mocked(first.apply)?.mock.calls.length === 1 }).toEqual(
    expected,
  );
});

test.each<[string, PanelPage["changesOnBack"], { page: string; sent: number; dropped: number }]>([
  ["keeps the changes for the previous page", undefined, { page: "info", sent: 0, dropped: 0 }],
  ["applies the changes if the page says so", "apply", { page: "second", sent: 1, dropped: 0 }],
  ["discards the changes if the page says so", "drop", { page: "info", sent: 0, dropped: 1 }],
])("the back icon %s", async (_, changesOnBack, expected) => {
  const second = editor("second", changesOnBack && { changesOnBack });
  const panel = new Panel(unchanged("info"));
  panel.openPage(second);
  panel.handleBackIcon();
  await vi.waitFor(() => {
    const [sent, dropped] = [second.apply, second.discardChanges].map(
      (each) => vi.mocked(each)?.mock.calls,
    );
    const happened = { page: panel.currentPage.name, sent: sent?.length, dropped: dropped?.length };
    expect(happened).toEqual(expected);
  });
});

test("a tap beside a picker goes back to earlier changes, but never discards changes of the picker", async () => {
  const panel = new Panel(editor("info"));
  panel.openPage({ ...unchanged("picker"), changesOnDismiss: "wait" });
  await panel.dismiss();
  expect(panel.currentPage.name).toBe("info");
  panel.openPage({ ...editor("search"), changesOnDismiss: "wait" });
  await panel.dismiss();
  expect(panel.currentPage.name).toBe("search");
});

test("after a refusal, the user can leave without the changes, unless they were edited again", async () => {
  const info = editor("info", { apply: vi.fn(() => false) });
  const panel = new Panel(info);
  await panel.dismiss();
  panel.forgetServerRefusal();
  await panel.dismiss();
  expect([panel.isOpen, vi.mocked(info.apply)?.mock.calls.length]).toEqual([true, 2]);
  await panel.dismiss();
  expect([panel.isOpen, vi.mocked(info.apply)?.mock.calls.length]).toEqual([false, 2]);
  expect(info.discardChanges).toHaveBeenCalledOnce();
});

test.each([
  ["a list of options", unchanged("choices")],
  ["a list of members with changes", editor("members")],
])(
  "the back gesture leaves %s, and then applies the changes and closes the panel",
  async (_, page) => {
    const info = editor("info");
    const panel = new Panel(info);
    panel.openPage(page);
    await panel.handleBackGesture();
    expect([panel.currentPage.name, panel.isOpen]).toEqual(["info", true]);
    expect(info.apply).not.toHaveBeenCalled();
    await panel.handleBackGesture();
    expect(panel.isOpen).toBe(false);
    expect(info.apply).toHaveBeenCalledOnce();
  },
);

test.each<[string, PanelPage["changesOnDismiss"], string]>([
  ["a picker", "wait", "info"],
  ["a page whose changes the user discards", async () => true, "info"],
  ["a page whose changes the user wants to keep", async () => false, "search"],
])(
  "on %s, the back gesture doesn't affect the changes of other pages",
  async (_, changesOnDismiss, left) => {
    const [info, search] = [
      editor("info"),
      editor("search", changesOnDismiss && { changesOnDismiss }),
    ];
    const panel = new Panel(info);
    panel.openPage(search);
    await panel.handleBackGesture();
    expect([panel.isOpen, panel.currentPage.name]).toEqual([true, left]);
    expect(vi.mocked(search.discardChanges)?.mock.calls.length).toBe(left === "info" ? 1 : 0);
    expect(
      [info.discardChanges, info.apply].map((call) => vi.mocked(call)?.mock.calls.length),
    ).toEqual([0, 0]);
  },
);

test("Cancel discards the changes of its own page, and goes one page back", async () => {
  const [info, measures] = [editor("info"), editor("measures")];
  const panel = new Panel(info);
  panel.openPage(measures);
  panel.cancelPage();
  expect(measures.discardChanges).toHaveBeenCalledOnce();
  expect([panel.currentPage.name, panel.isOpen, panel.isChanged]).toEqual(["info", true, true]);

  panel.cancelPage();
  expect(info.discardChanges).toHaveBeenCalledOnce();
  expect(panel.isOpen).toBe(false);
  expect(info.apply).not.toHaveBeenCalled();
});

test("Apply also sends the changes of earlier pages, but skips unchanged pages", async () => {
  const [info, dates, measures] = [editor("info"), unchanged("dates"), editor("measures")];
  const panel = new Panel(info);
  panel.openPage(dates);
  panel.openPage(measures);
  await panel.applyAndClose();
  expect([info, dates, measures].map(({ apply }) => vi.mocked(apply)?.mock.calls.length)).toEqual([
    1, 0, 1,
  ]);
  expect(panel.isOpen).toBe(false);
});

test("a refused change keeps the panel open, so that the user can try again", async () => {
  const apply = vi.fn(async () => false);
  const panel = new Panel(editor("measures", { apply }));
  await panel.applyAndClose();
  expect(panel.isOpen).toBe(true);
  await panel.applyAndClose();
  expect(apply).toHaveBeenCalledTimes(2);
});

test("taps while a change is being applied don't send it twice", async () => {
  const { page, answer } = slowEditor("measures");
  const panel = new Panel(page);
  const applied = panel.dismiss();
  await panel.dismiss();
  panel.cancelPage();
  answer(true);
  await applied;
  expect(page.apply).toHaveBeenCalledOnce();
  expect(panel.isOpen).toBe(false);
});

test("when the user leaves the page below, changes that are not sent yet are discarded", async () => {
  const { page: first, answer } = slowEditor("info");
  const second = editor("measures");
  const panel = new Panel(first);
  panel.openPage(second);
  const applied = panel.applyAndClose();
  panel.discardAndClose();
  answer(true);
  await applied;
  expect(second.apply).not.toHaveBeenCalled();
  expect(second.discardChanges).toHaveBeenCalledOnce();
});

test("a page that is opened again starts from the beginning", () => {
  const panel = new Panel(unchanged("info"));
  const picker = unchanged("picker");
  panel.openPage(picker);
  const { id } = panel.currentEntry;
  panel.showPreviousPage();
  expect(panel.leavingEntry?.id).toBe(id);
  panel.openPage(picker);
  expect(panel.leavingEntry).toBeUndefined();
  expect(panel.currentEntry.id).not.toBe(id);
});

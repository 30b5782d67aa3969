import { expect, test, vi } from "vitest";
import { loadTexts } from "../../shared/text/texts.ts";
import type { Member, MemberAnswer, MemberPage, MemberRequest } from "./MemberList.ts";
import { MemberPicker, type PickerOptions } from "./MemberPicker.ts";

const english = await loadTexts("english");
const named = (...names: string[]): Member[] =>
  names.map((name) => ({ hostCode: name.toUpperCase(), name }));
const FAILED = { ok: false, reason: "server", status: 500, message: "No", data: null } as const;

/** Creates a picker whose requests the test answers, in any order. */
function start(options: Partial<PickerOptions> = {}) {
  const asked: { question: MemberRequest; answer: (memberAnswer: MemberAnswer) => void }[] = [];
  const picker = new MemberPicker(() => english, {
    title: "Store",
    loadMembers: (question) => new Promise((answer) => asked.push({ question, answer })),
    ...options,
  });
  const answer = async (index: number, page: MemberPage | typeof FAILED) => {
    asked.at(index)?.answer("ok" in page ? page : { ok: true, data: page });
    await new Promise((done) => setTimeout(done));
  };
  const search = (text: string) => {
    const { header } = picker;
    if (!header.isFieldOpen) header.openOrSubmitSearch();
    header.searchText = text;
    header.openOrSubmitSearch();
  };
  const names = () => picker.list.members.map(({ name }) => name);
  const chosen = () => picker.selection.members.map(({ name }) => name);
  return { picker, asked, answer, search, names, chosen };
}

test("after two searches, the list shows the results of the later one, even if its answer arrives first", async () => {
  const { picker, asked, answer, search, names } = start();
  search("<b>");
  search(" ");
  expect(asked.map(({ question }) => question.text)).toEqual(["<b>", " "]);
  await answer(1, { members: named("New York") });
  await answer(0, { members: named("Ghent") });
  expect([names(), picker.list.isLoading]).toEqual([["New York"], false]);
});

test("loading more adds only new members, and a page that failed to load can be requested again", async () => {
  const { picker, asked, answer, names } = start();
  void picker.load();
  await answer(0, { members: named("a", "b"), hasMore: true });
  void picker.loadMore();
  void picker.loadMore();
  expect(asked).toHaveLength(2);
  await answer(1, FAILED);
  expect([names(), picker.list.failureMessage, picker.list.hasMore]).toEqual([
    ["a", "b"],
    "No",
    true,
  ]);
  void picker.loadMore();
  expect(asked[2]?.question).toMatchObject({ page: 1, loadedCount: 2 });
  await answer(2, { members: named("b", "c") });
  expect([names(), picker.list.failureMessage, picker.list.hasMore]).toEqual([
    ["a", "b", "c"],
    undefined,
    false,
  ]);
});

test("a failed search can be repeated, and clearing the search lists all members again", async () => {
  const { picker, asked, answer, search } = start();
  search("100%");
  await answer(0, FAILED);
  expect([picker.list.isLoading, picker.list.failureMessage]).toEqual([false, "No"]);
  void picker.retryLoading();
  await answer(1, { members: [] });
  picker.header.clearSearch();
  expect(asked.map(({ question }) => question.text)).toEqual(["100%", "100%", ""]);
  expect(picker.header.title).toBe("Store");
});

test("reloading doesn't duplicate the selected members, and members known only by code get their names", async () => {
  const first = start();
  void first.picker.load();
  await first.answer(0, { members: named("a", "b"), selected: named("z") });
  first.picker.openOrToggleMember({ hostCode: "A", name: "a" });
  void first.picker.load();
  await first.answer(1, { members: named("a"), selected: named("z") });
  expect([first.chosen(), first.picker.selection.isChanged]).toEqual([["z", "a"], true]);

  const { picker, answer, chosen } = start({ selected: [{ hostCode: "B", name: "B" }] });
  void picker.load();
  await answer(0, { members: named("a", "b"), selected: named("a") });
  expect([chosen(), picker.selection.isChanged]).toEqual([["b"], false]);
});

test("the first answer completes a partial selection, and the user's earlier taps still count", async () => {
  const options = { selected: named("a"), isSelectionPartial: true };
  const page = { members: named("a", "b", "c"), selected: named("a", "b") };
  for (const [tapped, expected] of [
    ["", "ab"],
    ["c", "abc"],
    ["a", "b"],
    // The list didn't show yet that "b" was selected, so the user's tap must not deselect it.
    ["b", "ab"],
  ] as const) {
    const { picker, answer, chosen } = start(options);
    void picker.load();
    for (const member of named(...tapped)) picker.openOrToggleMember(member);
    await answer(0, page);
    expect([chosen().join(""), picker.selection.isPartial]).toEqual([expected, false]);
  }
  const { picker, chosen } = start(options);
  picker.selection.clear();
  expect([chosen(), picker.selection.isPartial]).toEqual([[], false]);
});

test.each([
  ["both of them", {}, ["a", "b"]],
  ["only the second one in a single-choice list", { isSingleChoice: true }, ["b"]],
  [
    "only the second one if the first is an average",
    { mustBeSelectedAlone: ({ name }: Member) => name === "a" },
    ["b"],
  ],
  ["nothing in a read-only list", { isReadOnly: true }, []],
])("tapping two members selects %s", (_, options, expected) => {
  const { picker, chosen } = start(options);
  for (const member of named("a", "b")) picker.openOrToggleMember(member);
  expect(chosen()).toEqual(expected);
});

test("a tap opens a member only while no member is pinned", () => {
  const onOpenMember = vi.fn();
  const { picker, chosen } = start({ onOpenMember });
  const [a, b] = named("a", "b") as [Member, Member];
  picker.toggleSelected(a);
  picker.openOrToggleMember(b);
  picker.openOrToggleMember(a);
  picker.openOrToggleMember(b);
  expect([onOpenMember.mock.calls, chosen()]).toEqual([[], []]);
  picker.openOrToggleMember(a);
  expect(onOpenMember).toHaveBeenCalledWith(a);
});

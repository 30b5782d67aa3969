import { expect, test } from "vitest";
import { waitForAnswers } from "../../dashboard/dashboardFixture.ts";
import { MemberCard } from "../../interaction/member/MemberCard.ts";
import { WidgetCard } from "../../interaction/widget/WidgetCard.ts";
import type { TappedMember } from "../../widgets/TappedMember.ts";
import { openDashboard, photo } from "../knowledgeFixture.ts";
import type { MemberTab } from "./MemberTab.ts";

const AT = { x: 0, y: 0 };
const region: TappedMember = {
  hostCode: "R-2",
  name: "Benelux",
  keyId: 1,
  dimId: 1,
  dataFields: [],
};

async function openChart() {
  const opened = await openDashboard();
  const { dashboard, interaction, server } = opened;
  const widget = dashboard.widgets.find(({ context }) => context?.selectedFirstBy);
  if (!widget) throw new Error("No widget shows members.");
  const tap = (member: TappedMember) => interaction.openMemberCard(widget, member, AT);
  const asked = () => server.requestsFor("kman/member").map(({ fields }) => fields);
  return { ...opened, asked, tap, widget };
}

/** Returns a store of the sample server that has a single topic. */
async function storeNamed(name: string): Promise<TappedMember> {
  const { makeDimensions } = await import("../../../../sample-server/company/dimensions.ts");
  const store = makeDimensions().store.members.find((each) => each.name === name);
  return { hostCode: store?.hostCode, name, keyId: 1, dimId: -1, dataFields: [] };
}

function chooseTopic(tab: MemberTab, index: number): void {
  const topic = tab.topics[index];
  if (!topic) throw new Error("There is no such topic.");
  tab.selectTopic(topic);
}

test("the user selects one of several topics, and adds a comment and a photo to it", async () => {
  const { asked, device, interaction, openPanel, server, tap, updates } = await openChart();
  tap(region);
  expect(interaction.findOpenCard(MemberCard)?.openKnowledgePanel).toBeDefined();
  await waitForAnswers();
  expect(asked()).toMatchObject([
    {
      infoType: "member",
      hideMask: "true",
      hostCode: "R-2",
      memberDescription: "Benelux",
      keyId: "1",
      dimId: "1",
    },
  ]);
  const { memberTab, panel, tab } = await openPanel("memberInfoTab");
  expect([tab, memberTab.subtitle, memberTab.backAction]).toEqual([
    "memberInfoTab",
    "Topics List",
    undefined,
  ]);
  chooseTopic(memberTab, 1);
  memberTab.openAddForm();
  expect(memberTab.subtitle).toBe("Add New Member Item");
  memberTab.member?.draft.setText("They moved");
  server.fail("kman/update");
  await memberTab.save();
  expect([memberTab.isAddFormOpen, memberTab.member?.draft.text]).toEqual([true, "They moved"]);
  await memberTab.save();
  expect(updates().at(-1)?.fields).toMatchObject({
    updateType: "member",
    hostCode: "R-2",
    keyId: "1",
    dimId: "1",
    topicId: "2",
    memberDescription: "Benelux",
    commentText: "They moved",
  });

  memberTab.openAddForm();
  memberTab.member?.draft.setItemType("resource");
  device.photo = photo();
  await memberTab.pickPhoto();
  await memberTab.save();
  expect(updates().at(-1)).toMatchObject({ file: { type: "image/png" }, fields: { topicId: "2" } });
  expect(updates().at(-1)?.fields).not.toHaveProperty("id");
  server.forgetRequests();
  memberTab.openAddForm();
  memberTab.member?.draft.setItemType("resource");
  await memberTab.save();
  expect(updates()).toEqual([]);

  // The back button first leaves the form, then the topic, like the arrow in the panel.
  await panel.handleBackGesture();
  await panel.handleBackGesture();
  expect([panel.isOpen, memberTab.subtitle]).toEqual([true, "Topics List"]);
  chooseTopic(memberTab, 1);
  expect([memberTab.subtitle, memberTab.items.length]).toEqual(["Openings & Moves", 2]);
});

test("information about a member is loaded even if the session has expired", async () => {
  const { openPanel, server, tap } = await openChart();
  server.expireSessions();
  tap(region);
  await waitForAnswers();
  expect((await openPanel("memberInfoTab")).memberTab.topics).not.toEqual([]);
});

test("a link whose answer was lost isn't added twice when the user saves it again", async () => {
  const { asked, openPanel, server, tap } = await openChart();
  tap(region);
  await waitForAnswers();
  const { memberTab } = await openPanel("memberInfoTab");
  const addTo = async (index: number) => {
    chooseTopic(memberTab, index);
    memberTab.openAddForm();
    memberTab.member?.draft.setItemType("resource");
    memberTab.member?.draft.setResourceKind("link");
    memberTab.member?.draft.setLink("brindle.example");
    await memberTab.save();
  };
  server.fail("kman/update", { status: 0, isDone: true });
  await addTo(0);
  expect(memberTab.isAddFormOpen).toBe(true);
  await memberTab.save();
  expect([memberTab.isAddFormOpen, memberTab.items.length]).toEqual([false, 1]);
  // Both requests must be equal, because servers expect exactly these fields.
  expect(asked()).toEqual([asked()[0], asked()[0]]);
  await memberTab.member?.load();
  expect(memberTab.items).toHaveLength(1);
  await addTo(0);
  expect(memberTab.items).toHaveLength(2);
});

test("a single topic opens without a tap, and shows its newest item first", async () => {
  const { openPanel, server, tap, updates } = await openChart();
  tap(await storeNamed("Antwerp"));
  await waitForAnswers();
  const { memberTab } = await openPanel("memberInfoTab");
  expect([memberTab.subtitle, memberTab.backAction]).toEqual(["Shop", undefined]);
  expect(memberTab.items).toMatchObject([
    { text: "The lift works again." },
    { title: "New lease" },
  ]);
  memberTab.openAddForm();
  expect(memberTab.backAction).toBeDefined();
  await memberTab.save();
  expect(updates()[0]?.fields).toMatchObject({ isKeyListMember: "true", commentText: "" });
  expect(updates()[0]?.fields).not.toHaveProperty("dimId");
  expect(memberTab.items[0]).toMatchObject({ text: "" });
  // Servers may leave out the time of a new comment.
  server.fail("kman/update", { status: 200, body: { response: { id: 8, createdOn: null } } });
  memberTab.openAddForm();
  memberTab.member?.draft.setText("They paint the door");
  await memberTab.save();
  expect(memberTab.items[0]).toMatchObject({ text: "They paint the door" });
});

test("a store has the same draft in charts of stores and in charts of regions", async () => {
  const { openPanel, tap, widget } = await openChart();
  const store = await storeNamed("Antwerp");
  tap(store);
  const { memberTab } = await openPanel("memberInfoTab");
  if (memberTab.member) memberTab.member.draft.text = "The lift";
  widget.context = { ...widget.context, selectedFirstBy: { keyId: 1, keyName: "Store" } };
  const { dimId: _, ...storeWithoutDimension } = store;
  tap(storeWithoutDimension);
  expect((await openPanel("memberInfoTab")).memberTab.member?.draft.text).toBe("The lift");
});

test("a slow answer about one member changes neither the next member nor the visible tab", async () => {
  const { openPanel, server, tap, updates } = await openChart();
  server.delay("kman/member", 60);
  tap(region);
  server.delay("kman/member", 30);
  tap(await storeNamed("Antwerp"));
  const panel = await openPanel("memberInfoTab");
  expect(panel.memberTab.member?.state).toBe("loading");
  await expect.poll(() => panel.memberTab.member?.state).toBe("ready");
  await new Promise((resolve) => setTimeout(resolve, 60));
  expect([panel.tab, panel.memberTab.subtitle]).toEqual(["memberInfoTab", "Shop"]);
  panel.memberTab.openAddForm();
  await panel.memberTab.save();
  expect(updates()[0]?.fields.hostCode).toMatch(/^S-/);
});

test("a member without a dimension gets that of the widget, and members of a key list have none", async () => {
  const { asked, tap, widget } = await openChart();
  tap({ hostCode: "R-2", name: "Benelux", dataFields: [] });
  tap({ ...region, dimId: -1 });
  widget.context = { ...widget.context, keyList: { isListOn: true } };
  tap({ ...region, dimId: -1 });
  widget.context = { ...widget.context, selectedFirstBy: { keyId: 1, dimId: -1 } };
  tap({ hostCode: "S-01", name: "Antwerp", dataFields: [] });
  await waitForAnswers();
  expect(asked().map(({ dimId }) => dimId)).toEqual(["1", "-1", undefined, "-1"]);
});

test("a figure that belongs to no member offers no information about a member", async () => {
  const { asked, interaction, tap, widget } = await openChart();
  widget.context = {};
  tap({ hostCode: "*****ALL MEMBERS*****", name: "All", dataFields: [] });
  expect(interaction.findOpenCard(MemberCard)?.openKnowledgePanel).toBeUndefined();
  await waitForAnswers();
  expect(asked()).toEqual([]);
});

test("information that failed to load is loaded again with the panel, and the widget's menu deselects the member", async () => {
  const { dashboard, interaction, openPanel, server, tap, widget } = await openChart();
  server.fail("kman/member");
  tap(region);
  await waitForAnswers();
  const { memberTab } = await openPanel("memberInfoTab");
  await waitForAnswers();
  expect(memberTab.topics).toHaveLength(2);

  dashboard.events.fireEvent("widgettap", widget, AT);
  await interaction.findOpenCard(WidgetCard)?.runMenuItem("maximize");
  expect((await openPanel("memberInfoTab")).memberTab.subtitle).toBe("No Member Selected");
});

test("an unsent draft about a member is restored when the user taps the member again", async () => {
  const { interaction, openPanel, server, tap } = await openChart();
  tap(region);
  await waitForAnswers();
  const { memberTab } = await openPanel("memberInfoTab");
  chooseTopic(memberTab, 0);
  memberTab.openAddForm();
  memberTab.member?.draft.setText("Long thought");
  server.fail("kman/update", { status: 0 });
  await memberTab.save();
  tap(await storeNamed("Antwerp"));
  expect(interaction.knowledge.selectedMember?.draft.text).toBe("");
  interaction.knowledge.deselectMember();
  tap(region);
  expect(interaction.knowledge.selectedMember?.draft.text).toBe("Long thought");
});

test("a late answer changes neither the selected topic nor a new comment", async () => {
  const { openPanel, server, tap, updates } = await openChart();
  tap(region);
  await waitForAnswers();
  const { memberTab } = await openPanel("memberInfoTab");
  chooseTopic(memberTab, 0);
  memberTab.openAddForm();
  const topics = [
    { id: 7, title: "News" },
    { id: 1, title: "Market" },
  ];
  server.fail("kman/member", { status: 200, body: { topics } });
  await memberTab.member?.load();
  expect(memberTab.topics[0]?.title).toBe("News");

  server.delay("kman/member", 20);
  server.fail("kman/member", { status: 200, body: { topics } });
  void memberTab.member?.load();
  memberTab.member?.draft.setText("Closed on Monday");
  await memberTab.save();
  await new Promise((resolve) => setTimeout(resolve, 40));
  expect(updates().at(-1)?.fields.topicId).toBe("1");
  expect([memberTab.subtitle, memberTab.items]).toMatchObject([
    "Market",
    [{ text: "Closed on Monday" }],
  ]);
});

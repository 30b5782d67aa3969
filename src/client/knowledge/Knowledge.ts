import { observeFields } from "../../shared/core/observeFields.ts";
import type { App } from "../app/App.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { MemberReference } from "../widgets/TappedMember.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { KeptDraft } from "./Draft.ts";
import { DashboardInformation } from "./dashboard/DashboardInformation.ts";
import { KnowledgePanel, type KnowledgeTab } from "./KnowledgePanel.ts";
import { MemberInformation, type Reference, referTo } from "./member/MemberInformation.ts";

/** What somebody has begun to write, and not sent, as the history keeps it. */
export interface KeptNotes {
  readonly dashboard: readonly KeptDraft[];
  readonly members: readonly { readonly about: Reference; readonly draft: KeptDraft }[];
}

/** What people know about an open dashboard, and about the member of it that was tapped last. */
export class Knowledge {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly information: DashboardInformation;
  /** All that were tapped: what was written about one of them waits there until it was sent. */
  #members: readonly MemberInformation[] = [];
  /** The one that was tapped last. */
  member: MemberInformation | undefined = undefined;

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.information = new DashboardInformation(app, dashboard);
    observeFields(this);
  }

  /** Undefined where nothing would be lost. */
  get unfinished(): KeptNotes | undefined {
    const dashboard = this.information.unfinished.map(({ kept }) => kept);
    const members = this.#members
      .filter(({ draft }) => draft.isChanged)
      .map(({ draft, reference }) => ({ about: reference, draft: draft.kept }));
    return dashboard.length + members.length > 0 ? { dashboard, members } : undefined;
  }

  /** Goes on with what was left unfinished. */
  takeUp({ dashboard, members }: KeptNotes): void {
    this.information.takeUp(dashboard);
    this.#members = members.map(
      ({ about, draft }) => new MemberInformation(this.#app, this.#dashboard, about, draft),
    );
  }

  giveUp(): void {
    for (const draft of this.information.unfinished) this.information.drop(draft);
    for (const member of this.#members) member.dropDraft();
  }

  /** Those that the user may see. */
  get tabs(): readonly KnowledgeTab[] {
    const { features, isNew, isOffline } = this.#dashboard;
    const hasDashboard = features.hasRight("viewDashboardInfoPanel") && !isNew;
    const hasMember = features.hasRight("viewMemberInfoPanel") && !isOffline;
    return [
      ...(hasDashboard ? (["dashboardInfoTab"] as const) : []),
      ...(hasMember ? (["memberInfoTab"] as const) : []),
    ];
  }

  /** Without a key, a figure is about nobody in particular. */
  isAboutMember(widget: Widget, member: MemberReference): boolean {
    const { hostCode, keyId } = referTo(widget, member);
    return hostCode !== undefined && keyId !== undefined;
  }

  /** Asks for what is known of a member, so that it is there when the panel opens. */
  selectMember(widget: Widget, member: MemberReference): void {
    if (!this.isAboutMember(widget, member) || !this.tabs.includes("memberInfoTab")) return;
    this.member = this.#informationOn(widget, member);
    void this.member.load();
  }

  dropMember(): void {
    this.member = undefined;
  }

  /** The panel, at the given tab if the user may see it; undefined if there is nothing to show. */
  async open(wanted?: KnowledgeTab): Promise<KnowledgePanel | undefined> {
    const { tabs } = this;
    const tab = tabs.find((each) => each === wanted) ?? tabs[0];
    if (!tab) return undefined;
    if (tabs.includes("dashboardInfoTab") && !(await this.information.load())) return undefined;
    return new KnowledgePanel(this.#app, this, tab);
  }

  #informationOn(widget: Widget, member: MemberReference): MemberInformation {
    const reference = referTo(widget, member);
    const known = this.#members.find((each) => each.isAbout(reference));
    if (known) return known;
    const begun = new MemberInformation(this.#app, this.#dashboard, reference);
    this.#members = [...this.#members, begun];
    return begun;
  }
}

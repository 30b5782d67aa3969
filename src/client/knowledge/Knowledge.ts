import { observeFields } from "../../shared/core/observeFields.ts";
import type { App } from "../app/App.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { MemberReference } from "../widgets/TappedMember.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { StoredDraft } from "./Draft.ts";
import { DashboardInformation } from "./dashboard/DashboardInformation.ts";
import { KnowledgePanel, type KnowledgeTab } from "./KnowledgePanel.ts";
import {
  completeReference,
  MemberInformation,
  type Reference,
} from "./member/MemberInformation.ts";

/** The unsent drafts about a dashboard and its members, as the browser's history stores them. */
export interface StoredDrafts {
  readonly dashboard: readonly StoredDraft[];
  readonly members: readonly { readonly about: Reference; readonly draft: StoredDraft }[];
}

/** What users have written about an open dashboard and its members. */
export class Knowledge {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly information: DashboardInformation;
  /** All members that the user has tapped, because they may have unsent drafts. */
  #members: readonly MemberInformation[] = [];
  /** The member that was tapped last. */
  member: MemberInformation | undefined = undefined;

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.information = new DashboardInformation(app, dashboard);
    observeFields(this);
  }

  get unsentDrafts(): StoredDrafts | undefined {
    const dashboard = this.information.unsentDrafts.map(({ stored }) => stored);
    const members = this.#members
      .filter(({ draft }) => draft.isChanged)
      .map(({ draft, reference }) => ({ about: reference, draft: draft.stored }));
    return dashboard.length + members.length > 0 ? { dashboard, members } : undefined;
  }

  restoreDrafts({ dashboard, members }: StoredDrafts): void {
    this.information.restoreDrafts(dashboard);
    this.#members = members.map(
      ({ about, draft }) => new MemberInformation(this.#app, this.#dashboard, about, draft),
    );
  }

  discardDrafts(): void {
    for (const draft of this.information.unsentDrafts) this.information.discardDraft(draft);
    for (const member of this.#members) member.discardDraft();
  }

  get tabs(): readonly KnowledgeTab[] {
    const { features, isNew, isOffline } = this.#dashboard;
    const hasDashboard = features.hasRight("viewDashboardInfoPanel") && !isNew;
    const hasMember = features.hasRight("viewMemberInfoPanel") && !isOffline;
    return [
      ...(hasDashboard ? (["dashboardInfoTab"] as const) : []),
      ...(hasMember ? (["memberInfoTab"] as const) : []),
    ];
  }

  /** False for totals and other figures without a key. */
  isAboutMember(widget: Widget, member: MemberReference): boolean {
    const { hostCode, keyId } = completeReference(widget, member);
    return hostCode !== undefined && keyId !== undefined;
  }

  /** Loads what users have written about the member before the panel opens. */
  selectMember(widget: Widget, member: MemberReference): void {
    if (!this.isAboutMember(widget, member) || !this.tabs.includes("memberInfoTab")) return;
    this.member = this.#informationOn(widget, member);
    void this.member.load();
  }

  deselectMember(): void {
    this.member = undefined;
  }

  /**
   * The panel starts with the preferred tab or, if the user may not see it, with the first one. Returns
   * undefined if the user may see none, or after a failure.
   */
  async open(wanted?: KnowledgeTab): Promise<KnowledgePanel | undefined> {
    const { tabs } = this;
    const tab = tabs.find((each) => each === wanted) ?? tabs[0];
    if (!tab) return undefined;
    if (tabs.includes("dashboardInfoTab") && !(await this.information.load())) return undefined;
    return new KnowledgePanel(this.#app, this, tab);
  }

  #informationOn(widget: Widget, member: MemberReference): MemberInformation {
    const reference = completeReference(widget, member);
    const known = this.#members.find((each) => each.isAbout(reference));
    if (known) return known;
    const begun = new MemberInformation(this.#app, this.#dashboard, reference);
    this.#members = [...this.#members, begun];
    return begun;
  }
}

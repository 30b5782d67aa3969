import { observeFields } from "../../shared/core/observeFields.ts";
import type { App } from "../app/App.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { MemberReference } from "../widgets/TappedMember.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { StoredDraft } from "./Draft.ts";
import { DashboardInformation } from "./dashboard/DashboardInformation.ts";
import { KnowledgePanel, type KnowledgeTab } from "./KnowledgePanel.ts";
import {
  type MemberIdentity,
  MemberInformation,
  memberIdentityOf,
} from "./member/MemberInformation.ts";

/** The unsent drafts about a dashboard and its members, as the browser's history stores them. */
export interface StoredDrafts {
  readonly dashboard: readonly StoredDraft[];
  readonly members: readonly { readonly about: MemberIdentity; readonly draft: StoredDraft }[];
}

/** What users have written about an open dashboard and its members. */
export class Knowledge {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly dashboardInformation: DashboardInformation;
  /** All members that the user has tapped, because they may have unsent drafts. */
  #members: readonly MemberInformation[] = [];
  /** The member that was tapped last. */
  selectedMember: MemberInformation | undefined = undefined;

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.dashboardInformation = new DashboardInformation(app, dashboard);
    observeFields(this);
  }

  get unsentDrafts(): StoredDrafts | undefined {
    const dashboard = this.dashboardInformation.unsentDrafts.map(({ serialized }) => serialized);
    const members = this.#members
      .filter(({ draft }) => draft.isChanged)
      .map(({ draft, identity }) => ({ about: identity, draft: draft.serialized }));
    return dashboard.length + members.length > 0 ? { dashboard, members } : undefined;
  }

  restoreDrafts({ dashboard, members }: StoredDrafts): void {
    this.dashboardInformation.restoreDrafts(dashboard);
    this.#members = members.map(
      ({ about, draft }) => new MemberInformation(this.#app, this.#dashboard, about, draft),
    );
  }

  discardDrafts(): void {
    for (const draft of this.dashboardInformation.unsentDrafts)
      this.dashboardInformation.discardDraft(draft);
    for (const member of this.#members) member.discardDraft();
  }

  get allowedTabs(): readonly KnowledgeTab[] {
    const { features, wasNeverSaved, isOffline } = this.#dashboard;
    const hasDashboard = features.hasRight("viewDashboardInfoPanel") && !wasNeverSaved;
    const hasMember = features.hasRight("viewMemberInfoPanel") && !isOffline;
    return [
      ...(hasDashboard ? (["dashboardInfoTab"] as const) : []),
      ...(hasMember ? (["memberInfoTab"] as const) : []),
    ];
  }

  /** Whether requests can identify the member. False for totals, for example. */
  isIdentifiableMember(widget: Widget, member: MemberReference): boolean {
    const { hostCode, keyId } = memberIdentityOf(widget, member);
    return hostCode !== undefined && keyId !== undefined;
  }

  /** Loads what users have written about the member before the panel opens. */
  selectMember(widget: Widget, member: MemberReference): void {
    if (!this.isIdentifiableMember(widget, member) || !this.allowedTabs.includes("memberInfoTab"))
      return;
    this.selectedMember = this.#findOrCreateInformation(widget, member);
    void this.selectedMember.load();
  }

  deselectMember(): void {
    this.selectedMember = undefined;
  }

  /**
   * The panel starts with the preferred tab or, if the user may not see it, with the first one. Returns
   * undefined if the user may see none, or after a failure.
   */
  async createPanel(preferredTab?: KnowledgeTab): Promise<KnowledgePanel | undefined> {
    const { allowedTabs } = this;
    const tab = allowedTabs.find((each) => each === preferredTab) ?? allowedTabs[0];
    if (!tab) return undefined;
    if (allowedTabs.includes("dashboardInfoTab") && !(await this.dashboardInformation.load()))
      return undefined;
    return new KnowledgePanel(this.#app, this, tab);
  }

  #findOrCreateInformation(widget: Widget, member: MemberReference): MemberInformation {
    const reference = memberIdentityOf(widget, member);
    const existing = this.#members.find((each) => each.isAbout(reference));
    if (existing) return existing;
    const created = new MemberInformation(this.#app, this.#dashboard, reference);
    this.#members = [...this.#members, created];
    return created;
  }
}

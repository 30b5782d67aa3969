import { makeAutoObservable, observableRef } from "mobx";
import type { App } from "../app/App.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { MemberReference } from "../widgets/TappedMember.ts";
import type { Widget } from "../widgets/Widget.ts";
import { DashboardInformation } from "./dashboard/DashboardInformation.ts";
import { KnowledgePanel, type KnowledgeTab } from "./KnowledgePanel.ts";
import { MemberInformation } from "./member/MemberInformation.ts";

/** What people know about an open dashboard, and about the member of it that was tapped last. */
export class Knowledge {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly information: DashboardInformation;
  /** All that were tapped: what was written about one of them waits there until it was sent. */
  readonly #members: MemberInformation[] = [];
  /** The one that was tapped last. */
  member: MemberInformation | undefined = undefined;

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.information = new DashboardInformation(app, dashboard);
    makeAutoObservable(this, { information: false, member: observableRef }, { autoBind: true });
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

  /** Asks for what is known of a member, so that it is there when the panel opens. */
  selectMember(widget: Widget, member: MemberReference): void {
    if (member.hostCode === undefined || !this.tabs.includes("memberInfoTab")) return;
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
    const known = this.#members.find((each) => each.isAbout(widget, member));
    if (known) return known;
    const begun = new MemberInformation(this.#app, this.#dashboard.closed, widget, member);
    this.#members.push(begun);
    return begun;
  }
}

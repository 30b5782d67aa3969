import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import type { RequestFields } from "../../connection/Connection.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { Draft, type KeptDraft } from "../Draft.ts";
import { type Items, readItems } from "../items.ts";
import { addDraft, readOrTell, sendDraft } from "../sendDraft.ts";

/** What people have written about one dashboard, and may add to it. */
export class DashboardInformation {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  /** Rich text. */
  description = "";
  items: Items = { resources: [], comments: [] };
  /** One of each kind at most. */
  drafts: readonly Draft[] = [];

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    observeFields(this);
  }

  /** Where links in the description begin that name no server. */
  get baseUrl(): string {
    return this.#app.connection.baseUrl;
  }

  get canEdit(): boolean {
    return !this.#dashboard.isOffline;
  }

  get canAddResources(): boolean {
    return this.canEdit && this.#dashboard.features.hasRight("addDashboardInfoPanelResources");
  }

  get canAddComments(): boolean {
    return this.canEdit && this.#dashboard.features.hasRight("addDashboardInfoPanelComments");
  }

  /** Names the dashboard whose title is on show, which may be a copy of the one that was opened. */
  get #reference(): RequestFields {
    return { id: this.#dashboard.description.id };
  }

  /** False after a failure, of which the user then knows. Offline it is what was stored. */
  async load(): Promise<boolean> {
    const { description, isOffline } = this.#dashboard;
    const given = isOffline ? toObject(description.dashboardInfo) : await this.fetch();
    if (given) this.#take(given);
    return given !== undefined;
  }

  /** As the server tells it now. Undefined after a failure, of which the user then knows. */
  async fetch(): Promise<JsonObject | undefined> {
    const fields = { resource: "kman", infoType: "dashboard", ...this.#reference };
    const options = { signal: this.#dashboard.closed, isRepeatable: true };
    return readOrTell(this.#app, await this.#app.dashboards.ask(fields, options));
  }

  /** What was written before and not sent is still there. */
  draftOf(kind: Draft["kind"]): Draft {
    const draft = this.drafts.find((each) => each.kind === kind);
    if (draft) return draft;
    return this.#begin({ kind, ...(kind === "description" && { begun: this.description }) });
  }

  /** What somebody has begun to write, and not sent. */
  get unfinished(): readonly Draft[] {
    return this.drafts.filter(({ isChanged }) => isChanged);
  }

  takeUp(drafts: readonly KeptDraft[]): void {
    for (const draft of drafts) this.#begin(draft);
  }

  drop(draft: Draft): void {
    this.drafts = this.drafts.filter((each) => each !== draft);
    this.#dashboard.remember();
  }

  /** False after a failure. The draft then stays. */
  async save(draft: Draft): Promise<boolean> {
    const { messages, texts } = this.#app;
    if (draft.kind === "comment" && draft.text === "") {
      void messages.alert("", texts.PLEASE_ENTER_COMMENT);
      return false;
    }
    const about = { ...this.#reference, isDelete: false };
    if (draft.kind === "description") {
      if (!(await sendDraft(this.#app, about, draft))) return false;
      this.description = draft.text;
    } else {
      const look = async () => ((await this.load()) ? this.items : undefined);
      const items = await addDraft(this.#app, about, draft, this.items, look);
      if (!items) return false;
      this.items = items;
    }
    this.drop(draft);
    return true;
  }

  #begin(given: KeptDraft): Draft {
    const draft = new Draft(this.#dashboard.entry.rememberSoon, given);
    this.drafts = [...this.drafts, draft];
    return draft;
  }

  #take(given: JsonObject): void {
    const { description, resources, comments } = given;
    const text = typeof description === "string" ? description : "";
    // An old text would take back what others have written meanwhile, but what was typed is kept.
    const draft = this.drafts.find(({ kind }) => kind === "description");
    if (draft && !draft.isChanged) this.drop(draft);
    this.description = text;
    this.items = readItems({ resources, comments }, this.baseUrl);
  }
}

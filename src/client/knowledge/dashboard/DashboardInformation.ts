import { type JsonObject, toObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import type { RequestFields } from "../../connection/Connection.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { Draft, type StoredDraft } from "../Draft.ts";
import { type Items, readItems } from "../items.ts";
import { readAnswerOrAlert, sendDraft, sendDraftOnce } from "../sendDraft.ts";

/** What users have written about a dashboard, and the unsaved drafts of this user. */
export class DashboardInformation {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  /** May contain markup. */
  description = "";
  items: Items = { resources: [], comments: [] };
  /** At most one draft of each kind. */
  drafts: readonly Draft[] = [];

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    observeFields(this);
  }

  /** Relative links in the description refer to this address. */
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

  /** After "Save As", this is the id of the new dashboard, not of the one that was opened. */
  get #dashboardIdFields(): RequestFields {
    return { id: this.#dashboard.description.id };
  }

  /**
   * Offline, reads what is stored with the dashboard on the device. After a failure, shows a message and
   * returns false.
   */
  async load(): Promise<boolean> {
    const { description, isOffline } = this.#dashboard;
    const data = isOffline ? toObject(description.dashboardInfo) : await this.fetchFromServer();
    if (data) this.#setInformation(data);
    return data !== undefined;
  }

  /**
   * Loads the description, the resources and the comments. After a failure, shows a message and returns
   * undefined.
   */
  async fetchFromServer(): Promise<JsonObject | undefined> {
    const fields = { resource: "kman", infoType: "dashboard", ...this.#dashboardIdFields };
    const options = { signal: this.#dashboard.closed, isRepeatable: true };
    return readAnswerOrAlert(this.#app, await this.#app.dashboards.requestData(fields, options));
  }

  findOrCreateDraft(kind: Draft["kind"]): Draft {
    const draft = this.drafts.find((each) => each.kind === kind);
    if (draft) return draft;
    return this.#addDraft({ kind, ...(kind === "description" && { begun: this.description }) });
  }

  /** The drafts in which the user has changed something. */
  get unsentDrafts(): readonly Draft[] {
    return this.drafts.filter(({ isChanged }) => isChanged);
  }

  restoreDrafts(drafts: readonly StoredDraft[]): void {
    for (const draft of drafts) this.#addDraft(draft);
  }

  discardDraft(draft: Draft): void {
    this.drafts = this.drafts.filter((each) => each !== draft);
    this.#dashboard.saveToHistory();
  }

  /** Sends the draft and discards it. After a failure, returns false, and the draft remains. */
  async saveDraft(draft: Draft): Promise<boolean> {
    const { messages, texts } = this.#app;
    if (draft.kind === "comment" && draft.text === "") {
      void messages.alert("", texts.PLEASE_ENTER_COMMENT);
      return false;
    }
    const subjectFields = { ...this.#dashboardIdFields, isDelete: false };
    if (draft.kind === "description") {
      if (!(await sendDraft(this.#app, subjectFields, draft))) return false;
      this.description = draft.text;
    } else {
      const loadItems = async () => ((await this.load()) ? this.items : undefined);
      const items = await sendDraftOnce(this.#app, subjectFields, draft, this.items, loadItems);
      if (!items) return false;
      this.items = items;
    }
    this.discardDraft(draft);
    return true;
  }

  #addDraft(storedDraft: StoredDraft): Draft {
    const draft = new Draft(this.#dashboard.historyEntry.saveSoon, storedDraft);
    this.drafts = [...this.drafts, draft];
    return draft;
  }

  #setInformation(data: JsonObject): void {
    const { description, resources, comments } = data;
    const text = typeof description === "string" ? description : "";
    // An unchanged draft contains the old description. Sending it would revert what others have written
    // since, so discard it.
    const draft = this.drafts.find(({ kind }) => kind === "description");
    if (draft && !draft.isChanged) this.discardDraft(draft);
    this.description = text;
    this.items = readItems({ resources, comments }, this.baseUrl);
  }
}

import { makeAutoObservable, observableRef } from "mobx";
import type { App } from "../../app/App.ts";
import type { RequestFields } from "../../connection/Connection.ts";
import { type Slot, SlotLayout } from "../../layouts/slots/SlotLayout.ts";
import type { Dashboard } from "../Dashboard.ts";
import type { DashboardDescription } from "../DashboardResponse.ts";
import { canSaveLayout } from "./canSaveLayout.ts";
import { LayoutDraft } from "./LayoutDraft.ts";
import { LayoutWizard } from "./LayoutWizard.ts";
import { WidgetSelector } from "./WidgetSelector.ts";

interface SaveAnswer {
  readonly success?: boolean;
  readonly errorMessage?: string | null;
}

/**
 * Changes the fixed layout of an open dashboard, from Edit to Save or Cancel. Where widgets are
 * loaded as they are seen, the server makes the preview: a page of its own, whose address holds the
 * draft. Its way back leads to the dashboard as it was.
 */
export class LayoutEditor {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #names: RequestFields;
  readonly #isPreviewPage: boolean;
  /** The dashboard before it was edited. */
  #opened: DashboardDescription;
  #isLeft = false;
  /** What the page shows: the dashboard, the slots of the draft, or how the draft would look. */
  state: "view" | "layout" | "preview" = "view";
  draft: LayoutDraft;
  wizard: LayoutWizard | undefined = undefined;

  /** `names` are the fields by which requests name the dashboard. */
  constructor(app: App, dashboard: Dashboard, names: RequestFields) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#names = names;
    // Somebody else may have sent the address.
    this.#isPreviewPage = names.preview === "true" && canSaveLayout(app, dashboard);
    this.#opened = dashboard.description;
    this.draft = this.#makeDraft();
    if (this.#isPreviewPage) this.state = "preview";
    makeAutoObservable(this, { draft: observableRef, wizard: observableRef }, { autoBind: true });
  }

  /** The open dialog for the widgets of a slot. */
  get selector(): WidgetSelector | undefined {
    const { card } = this.#dashboard.interaction;
    return card instanceof WidgetSelector && card.panel.isOpen ? card : undefined;
  }

  /** What requests tell of the draft, so that the server answers for it. */
  get fields(): RequestFields {
    return this.state === "view" ? {} : { layout: this.draft.text };
  }

  /** What back does before it leaves the dashboard. It gives up no changes: that is for Cancel. */
  get wayBack(): (() => void) | undefined {
    if (this.state === "view" || this.#isLeft) return undefined;
    if (this.wizard) return this.closeWizard;
    if (this.state === "preview") return this.resume;
    return this.#isPreviewPage || this.draft.isChanged ? () => undefined : this.cancel;
  }

  edit(): void {
    const { description, layout, remember } = this.#dashboard;
    this.#opened = description;
    this.draft = this.#makeDraft();
    // What is edited, and looked at afterwards, is the whole page.
    if (layout instanceof SlotLayout) layout.maximized = undefined;
    remember();
    this.state = "layout";
  }

  /** From the preview back to the slots. */
  resume(): void {
    this.state = "layout";
  }

  selectWidgets(slot: Slot): void {
    this.#dashboard.interaction.show(new WidgetSelector(slot, this.draft.widgetsFor(slot)));
  }

  openWizard(): void {
    this.wizard = new LayoutWizard(this.draft);
  }

  applyWizard(): void {
    this.wizard?.apply();
    this.closeWizard();
  }

  closeWizard(): void {
    this.wizard = undefined;
  }

  preview(): void {
    const { layout, text } = this.draft;
    const { description, describe, isCopy } = this.#dashboard;
    if (!this.#isLazy) {
      this.state = "preview";
      describe({ ...description, layout });
      return;
    }
    const names = isCopy ? {} : this.#names;
    const wanted = { ...names, id: description.id, preview: true, layout: text };
    const reference = encodeURIComponent(JSON.stringify(wanted));
    const { dashboards, routes } = this.#app;
    const name = this.#isPreviewPage ? routes.rename : routes.push;
    // As long as the preview has not come, the draft is here alone.
    const arrive = () => name(`dashboards/${reference}`);
    void dashboards.showDashboard(reference, { alreadyOpened: true, arrive });
  }

  async save(): Promise<void> {
    const { dashboards, messages, pages, routes, texts } = this.#app;
    const { description, isCopy } = this.#dashboard;
    const { layout, text } = this.draft;
    const answer = await dashboards.ask<SaveAnswer>(
      {
        resource: "dashboard",
        action: "saveMobileLayout",
        id: description.id,
        layout: text,
        value: true,
      },
      { signal: this.#dashboard.closed },
    );
    if (!answer.ok && answer.reason !== "server") return this.#app.connection.showFailure(answer);
    if (!answer.ok || answer.data?.errorMessage || answer.data?.success === false) {
      return void messages.alert("", texts.DASHBOARD_SAVED_FAILURE);
    }
    if (description.id) dashboards.markRelaid(description.id);
    const tell = () => void messages.alert("", texts.DASHBOARD_SAVED_SUCCESS);
    if (!this.#isLazy && !this.#isPreviewPage && !isCopy) {
      this.#end({ ...description, layout });
      return tell();
    }
    // Over the dashboard as the server now has it.
    pages.events.once("shown", tell);
    if (this.#isPreviewPage) this.#leave();
    else routes.run();
  }

  cancel(): void {
    this.wizard = undefined;
    if (this.#isPreviewPage) this.#leave();
    else this.#end(this.#opened);
  }

  get #isLazy(): boolean {
    return this.#app.features.hasFeature("lazyLoadWidgets");
  }

  #makeDraft(): LayoutDraft {
    const { description, widgets } = this.#dashboard;
    return new LayoutDraft(description.layout ?? {}, widgets);
  }

  #end(description: DashboardDescription): void {
    this.state = "view";
    this.#dashboard.describe(description);
  }

  /** From the page of the preview to the one before it. */
  #leave(): void {
    const { routes } = this.#app;
    this.#isLeft = true;
    if (routes.canGoBack) routes.back();
    else routes.redirect(`dashboards/${this.#dashboard.description.id}`);
  }
}

import { isObject, parseJson } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import type { RequestFields } from "../../connection/Connection.ts";
import { isCancelled, isRefusal } from "../../connection/Failure.ts";
import type { StoredLayout } from "../../layouts/slots/layoutTypes.ts";
import type { Slot } from "../../layouts/slots/SlotLayout.ts";
import type { Dashboard } from "../Dashboard.ts";
import type { DashboardDescription, WidgetState } from "../DashboardResponse.ts";
import { canSaveLayout } from "./canSaveLayout.ts";
import { LayoutDraft } from "./LayoutDraft.ts";
import { LayoutWizard } from "./LayoutWizard.ts";
import { WidgetPicker } from "./WidgetPicker.ts";

interface SaveAnswer {
  readonly success?: boolean;
  readonly errorMessage?: string | null;
}

interface ViewBeforePreview {
  readonly description: DashboardDescription;
  readonly states: readonly WidgetState[];
}

/**
 * Edits the fixed layout of the open dashboard. If the server has sent all widgets, the preview replaces the
 * dashboard on the same page. Otherwise (`lazyLoadWidgets`), the server must create it, so it is a page of
 * its own whose address contains the draft.
 */
export class LayoutEditor {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #isPreviewPage: boolean;
  #isDraftObsolete = false;
  #isSaving = false;
  /**
   * What the page shows: the dashboard ("view"), the slots of the draft ("layout"), or the dashboard with the
   * edited layout ("preview").
   */
  state: "view" | "layout" | "preview" = "view";
  draft: LayoutDraft;
  wizard: LayoutWizard | undefined = undefined;
  /** The dashboard before a preview replaced it on the same page. */
  beforePreview: ViewBeforePreview | undefined = undefined;

  /** `draftJson` is an unfinished layout from the browser's history. */
  constructor(app: App, dashboard: Dashboard, draftJson?: string) {
    this.#app = app;
    this.#dashboard = dashboard;
    // Users who may not edit the layout can still open another user's link to a preview.
    const canEdit = canSaveLayout(app, dashboard);
    this.#isPreviewPage = dashboard.identifyingFields.preview === "true" && canEdit;
    const restoredDraft = canEdit ? parseJson(draftJson ?? "") : undefined;
    this.draft = this.#createDraft(isObject(restoredDraft) ? restoredDraft : undefined);
    if (this.#isPreviewPage) this.state = "preview";
    if (isObject(restoredDraft)) this.state = "layout";
    observeFields(this);
  }

  /** The dialog for the widgets of a slot, if it is open. */
  get widgetPicker(): WidgetPicker | undefined {
    return this.#dashboard.interaction.findOpenCard(WidgetPicker);
  }

  /** Added to all requests, so that the server answers for the draft while the user edits it. */
  get draftRequestFields(): RequestFields {
    return this.state === "view" ? {} : { layout: this.draft.json };
  }

  /** Whether changes would be lost if the user left now. */
  get hasUnsavedChanges(): boolean {
    if (this.state === "view" || this.#isDraftObsolete) return false;
    return this.#isPreviewPage || this.draft.isChanged || this.wizard?.isChanged === true;
  }

  /** The draft as JSON, for the browser's history. Undefined if there are no changes. */
  get unsavedDraftJson(): string | undefined {
    return this.hasUnsavedChanges ? this.draft.json : undefined;
  }

  /** How the widgets look in the dashboard itself, not in the preview of a new layout. */
  get widgetStates(): readonly WidgetState[] {
    return this.beforePreview?.states ?? this.#dashboard.widgetStates;
  }

  /** The action of the back button. Undefined if it leaves the dashboard. */
  get backAction(): (() => void) | undefined {
    if (this.state === "view" || this.#isDraftObsolete) return undefined;
    // While the layout is being saved, the back button does nothing, because the user must see the result.
    if (this.#isSaving) return () => undefined;
    if (this.wizard) return this.closeWizardIfConfirmed;
    return this.state === "preview" ? this.closePreview : this.cancelEditing;
  }

  /** Opens the editor with the layout that the server has now, because another user may have changed it. */
  async startEditing(): Promise<void> {
    const { closed, description } = this.#dashboard;
    const answer = await this.#app.dashboards.loadStoredDashboard(description.id ?? "", closed);
    if (closed.aborted || (!answer.ok && isCancelled(answer))) return;
    // The layout that the server has now. If it doesn't answer, the user edits the visible layout.
    const stored = (answer.ok && answer.data?.layout) || undefined;
    this.draft = this.#createDraft(undefined, stored);
    this.state = "layout";
  }

  /** Returns from the preview to the slots. */
  closePreview(): void {
    this.state = "layout";
  }

  openWidgetPicker(slot: Slot): void {
    const { interaction, saveToHistory } = this.#dashboard;
    interaction.show(new WidgetPicker(slot, this.draft.listSelectableWidgets(slot), saveToHistory));
  }

  removeVisibleWidget(slot: Slot): void {
    this.draft.removeVisibleWidget(slot);
    this.#dashboard.saveToHistory();
  }

  setTitle(title: string): void {
    this.draft.title = title;
    this.#dashboard.historyEntry.saveSoon();
  }

  openWizard(): void {
    this.wizard = new LayoutWizard(this.draft);
  }

  applyWizardToDraft(): void {
    this.wizard?.applyToDraft();
    this.closeWizard();
    this.#dashboard.saveToHistory();
  }

  /** Discards what the user has selected in the wizard. The rest of the draft stays. */
  closeWizard(): void {
    this.wizard = undefined;
  }

  /**
   * Called by the back button. Asks before the selection in the wizard is lost, because the user may have
   * expected that this button keeps it.
   */
  async closeWizardIfConfirmed(): Promise<void> {
    const { messages } = this.#app;
    if (!this.wizard?.isChanged || (await messages.confirmDiscard())) this.closeWizard();
  }

  showPreview(): void {
    const { isChanged, layout, json } = this.draft;
    const { description, changeLayout, isSavedAsCopy, identifyingFields } = this.#dashboard;
    if (!this.#loadsWidgetsLazily || !isChanged) {
      const states = this.widgetStates;
      this.state = "preview";
      this.beforePreview ??= { description, states };
      // No widget fills the page in the preview, because the user wants to see the whole layout.
      changeLayout(
        { ...description, layout },
        states.map(({ isMaximized: _, ...state }) => state),
      );
      return;
    }
    const previewReference = {
      ...(!isSavedAsCopy && identifyingFields),
      id: description.id,
      preview: true,
      layout: json,
    };
    const reference = encodeURIComponent(JSON.stringify(previewReference));
    const { dashboards, routes } = this.#app;
    const setRoute = this.#isPreviewPage ? routes.changeAddress : routes.addHistoryEntry;
    // Called when the preview has loaded. Until then, keep the draft. If loading fails, the user continues
    // with it.
    const setAddress = () => {
      this.#markDraftObsolete();
      setRoute(`dashboards/${reference}`);
    };
    void dashboards.showDashboard(reference, { addsHistoryEntry: true, setAddress });
  }

  async saveLayout(): Promise<void> {
    const { dashboards, messages, pages, routes, texts } = this.#app;
    const { description, isSavedAsCopy } = this.#dashboard;
    const { layout, json } = this.draft;
    if (this.#isSaving) return;
    this.#isSaving = true;
    const answer = await this.#dashboard.saveOrShare<SaveAnswer>(
      { action: "saveMobileLayout", id: description.id, layout: json, value: true },
      { isIrreversible: true },
    );
    this.#isSaving = false;
    if (!answer.ok && !isRefusal(answer)) return this.#app.connection.showFailure(answer);
    if (!answer.ok || answer.data?.errorMessage || answer.data?.success === false) {
      return void messages.alert("", texts.DASHBOARD_SAVED_FAILURE);
    }
    if (description.id) dashboards.markChangedAtServer(description.id);
    const showSuccess = () => void messages.alert("", texts.DASHBOARD_SAVED_SUCCESS);
    const isLeft = dashboards.current !== this.#dashboard;
    // If the user has edited the draft while it was being saved, the editor stays open.
    if (isLeft || this.draft.json !== json) return showSuccess();
    if (!this.#loadsWidgetsLazily && !this.#isPreviewPage && !isSavedAsCopy) {
      this.#closeEditor({ ...description, layout });
      return showSuccess();
    }
    // The dashboard is now opened again with its new layout. Show the message after that.
    pages.events.once("shown", showSuccess);
    this.#markDraftObsolete();
    // Don't leave another page that the user has opened while the layout was being saved.
    if (!this.#dashboard.historyEntry.isCurrent) return;
    if (this.#isPreviewPage) this.#leavePreviewPage();
    else routes.openCurrentRoute();
  }

  /** Returns to the dashboard without the changes. If there are any, asks the user first. */
  async cancelEditing(): Promise<void> {
    if (this.hasUnsavedChanges && !(await this.#app.messages.confirmDiscard())) return;
    if (this.#isPreviewPage) this.#leavePreviewPage();
    else this.#closeEditor();
  }

  /** Call when the user leaves for another page and has agreed to lose the draft. */
  discardDraft(): void {
    if (!this.#isPreviewPage) {
      this.#closeEditor();
      return;
    }
    this.#markDraftObsolete();
    const { routes } = this.#app;
    routes.changeAddress(`dashboards/${this.#dashboard.description.id}`);
    routes.replaceState({});
  }

  get #loadsWidgetsLazily(): boolean {
    return this.#dashboard.features.hasFeature("lazyLoadWidgets");
  }

  #createDraft(
    restoredLayout?: StoredLayout,
    layout = this.#dashboard.description.layout ?? {},
  ): LayoutDraft {
    const { widgets } = this.#dashboard;
    return new LayoutDraft(restoredLayout ?? layout, widgets, layout);
  }

  /**
   * Call when the draft was saved, discarded or passed to a preview. Removes it from the browser's history.
   */
  #markDraftObsolete(): void {
    this.#isDraftObsolete = true;
    this.#dashboard.saveToHistory();
  }

  /** Returns to the dashboard. If a preview or a new layout has moved its widgets, arranges them again. */
  #closeEditor(description = this.beforePreview?.description): void {
    const { changeLayout, saveToHistory } = this.#dashboard;
    const { widgetStates } = this;
    this.wizard = undefined;
    this.state = "view";
    this.beforePreview = undefined;
    if (description) changeLayout(description, widgetStates);
    else saveToHistory();
  }

  /** Returns from the separate page of the preview to the page before it. */
  #leavePreviewPage(): void {
    const { routes } = this.#app;
    this.#markDraftObsolete();
    if (routes.canGoBack) routes.back();
    else routes.redirect(`dashboards/${this.#dashboard.description.id}`);
  }
}

import { isObject, parseJson } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import type { RequestFields } from "../../connection/Connection.ts";
import { isGivenUp, isRefusal } from "../../connection/Failure.ts";
import type { StoredLayout } from "../../layouts/slots/layoutTypes.ts";
import type { Slot } from "../../layouts/slots/SlotLayout.ts";
import type { Dashboard } from "../Dashboard.ts";
import type { DashboardDescription, WidgetState } from "../DashboardResponse.ts";
import { canSaveLayout } from "./canSaveLayout.ts";
import { LayoutDraft } from "./LayoutDraft.ts";
import { LayoutWizard } from "./LayoutWizard.ts";
import { WidgetSelector } from "./WidgetSelector.ts";

interface SaveAnswer {
  readonly success?: boolean;
  readonly errorMessage?: string | null;
}

interface Covered {
  readonly description: DashboardDescription;
  readonly states: readonly WidgetState[];
}

/**
 * Changes the fixed layout of an open dashboard, from Edit to Save or Cancel. Where widgets are
 * loaded as they are seen, the server makes the preview: a page of its own, whose address holds the
 * draft. Its way back leads to the dashboard as it was.
 */
export class LayoutEditor {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #isPreviewPage: boolean;
  #isLeft = false;
  #isSaving = false;
  /** What the page shows: the dashboard, the slots of the draft, or how the draft would look. */
  state: "view" | "layout" | "preview" = "view";
  draft: LayoutDraft;
  wizard: LayoutWizard | undefined = undefined;
  /** The dashboard as it was before a preview took its place on this page. */
  covered: Covered | undefined = undefined;

  /** `drafted` is a layout that was left unfinished. */
  constructor(app: App, dashboard: Dashboard, drafted?: string) {
    this.#app = app;
    this.#dashboard = dashboard;
    // Somebody else may have sent the address.
    const mayEdit = canSaveLayout(app, dashboard);
    this.#isPreviewPage = dashboard.names.preview === "true" && mayEdit;
    const left = mayEdit ? parseJson(drafted ?? "") : undefined;
    this.draft = this.#makeDraft(isObject(left) ? left : undefined);
    if (this.#isPreviewPage) this.state = "preview";
    if (isObject(left)) this.state = "layout";
    observeFields(this);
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

  /** Something would be lost with the draft. */
  get isUnfinished(): boolean {
    if (this.state === "view" || this.#isLeft) return false;
    return this.#isPreviewPage || this.draft.isChanged || this.wizard?.isChanged === true;
  }

  /** What the history remembers, so that whoever comes back can go on. */
  get unfinished(): string | undefined {
    return this.isUnfinished ? this.draft.text : undefined;
  }

  /** How the widgets look apart from previews: so they are remembered, and come back. */
  get widgetStates(): readonly WidgetState[] {
    return this.covered?.states ?? this.#dashboard.widgetStates;
  }

  /** What back does before it leaves the dashboard. */
  get wayBack(): (() => void) | undefined {
    if (this.state === "view" || this.#isLeft) return undefined;
    // Nobody can tell yet whether the server has kept the draft: the user learns that first.
    if (this.#isSaving) return () => undefined;
    if (this.wizard) return this.leaveWizard;
    return this.state === "preview" ? this.resume : this.cancel;
  }

  /** Begins with the layout as the server has it by now: somebody may have saved another one. */
  async edit(): Promise<void> {
    const { closed, description } = this.#dashboard;
    const answer = await this.#app.dashboards.askAnew(description.id ?? "", closed);
    if (closed.aborted || (!answer.ok && isGivenUp(answer))) return;
    // Without an answer, the one on show has to do.
    const stored = (answer.ok && answer.data?.layout) || undefined;
    this.draft = this.#makeDraft(undefined, stored);
    this.state = "layout";
  }

  /** From the preview back to the slots. */
  resume(): void {
    this.state = "layout";
  }

  selectWidgets(slot: Slot): void {
    const { interaction, remember } = this.#dashboard;
    interaction.show(new WidgetSelector(slot, this.draft.widgetsFor(slot), remember));
  }

  /** Takes out the widget that the slot shows. */
  removeWidget(slot: Slot): void {
    this.draft.removeActive(slot);
    this.#dashboard.remember();
  }

  setTitle(title: string): void {
    this.draft.title = title;
    this.#dashboard.entry.rememberSoon();
  }

  openWizard(): void {
    this.wizard = new LayoutWizard(this.draft);
  }

  applyWizard(): void {
    this.wizard?.apply();
    this.closeWizard();
    this.#dashboard.remember();
  }

  /** Gives up the choice of a layout, and nothing else. */
  closeWizard(): void {
    this.wizard = undefined;
  }

  /** For the way out that does not say what becomes of the choice. */
  async leaveWizard(): Promise<void> {
    const { messages } = this.#app;
    if (!this.wizard?.isChanged || (await messages.askToDiscard())) this.closeWizard();
  }

  preview(): void {
    const { isChanged, layout, text } = this.draft;
    const { description, layOut, isCopy, names } = this.#dashboard;
    if (!this.#isLazy || !isChanged) {
      const states = this.widgetStates;
      this.state = "preview";
      this.covered ??= { description, states };
      // What one wants to see is the whole page.
      layOut(
        { ...description, layout },
        states.map(({ isMaximized: _, ...state }) => state),
      );
      return;
    }
    const wanted = { ...(!isCopy && names), id: description.id, preview: true, layout: text };
    const reference = encodeURIComponent(JSON.stringify(wanted));
    const { dashboards, routes } = this.#app;
    const name = this.#isPreviewPage ? routes.rename : routes.push;
    // As long as the preview has not come, the draft is here alone.
    const arrive = () => {
      this.#release();
      name(`dashboards/${reference}`);
    };
    void dashboards.showDashboard(reference, { alreadyOpened: true, arrive });
  }

  async save(): Promise<void> {
    const { dashboards, messages, pages, routes, texts } = this.#app;
    const { description, isCopy } = this.#dashboard;
    const { layout, text } = this.draft;
    if (this.#isSaving) return;
    this.#isSaving = true;
    const answer = await this.#dashboard.keep<SaveAnswer>(
      { action: "saveMobileLayout", id: description.id, layout: text, value: true },
      { isFinal: true },
    );
    this.#isSaving = false;
    if (!answer.ok && !isRefusal(answer)) return this.#app.connection.showFailure(answer);
    if (!answer.ok || answer.data?.errorMessage || answer.data?.success === false) {
      return void messages.alert("", texts.DASHBOARD_SAVED_FAILURE);
    }
    if (description.id) dashboards.markChanged(description.id);
    const tell = () => void messages.alert("", texts.DASHBOARD_SAVED_SUCCESS);
    // Who did not wait for the answer may have gone on with the draft.
    if (this.draft.text !== text) return tell();
    if (!this.#isLazy && !this.#isPreviewPage && !isCopy) {
      this.#end({ ...description, layout });
      return tell();
    }
    // Over the dashboard as the server now has it.
    pages.events.once("shown", tell);
    this.#release();
    // Who did not wait may be on the way to another page.
    if (!this.#dashboard.entry.isHere) return;
    if (this.#isPreviewPage) this.#leave();
    else routes.run();
  }

  /** Back to the dashboard as it was. */
  async cancel(): Promise<void> {
    if (this.isUnfinished && !(await this.#app.messages.askToDiscard())) return;
    if (this.#isPreviewPage) this.#leave();
    else this.#end();
  }

  /** The user is on the way to another page, and gives the draft up. */
  giveUp(): void {
    if (!this.#isPreviewPage) {
      this.#end();
      return;
    }
    this.#release();
    const { routes } = this.#app;
    routes.rename(`dashboards/${this.#dashboard.description.id}`);
    routes.replaceState({});
  }

  get #isLazy(): boolean {
    return this.#dashboard.features.hasFeature("lazyLoadWidgets");
  }

  #makeDraft(
    drafted?: StoredLayout,
    layout = this.#dashboard.description.layout ?? {},
  ): LayoutDraft {
    const { widgets } = this.#dashboard;
    return new LayoutDraft(drafted ?? layout, widgets, layout);
  }

  /** The draft is kept elsewhere from now on, or nowhere: the history is to forget it. */
  #release(): void {
    this.#isLeft = true;
    this.#dashboard.remember();
  }

  /** Back to the dashboard, which is laid out anew only where another description is to be seen. */
  #end(description = this.covered?.description): void {
    const { layOut, remember } = this.#dashboard;
    const { widgetStates } = this;
    this.wizard = undefined;
    this.state = "view";
    this.covered = undefined;
    if (description) layOut(description, widgetStates);
    else remember();
  }

  /** From the page of the preview to the one before it. */
  #leave(): void {
    const { routes } = this.#app;
    this.#release();
    if (routes.canGoBack) routes.back();
    else routes.redirect(`dashboards/${this.#dashboard.description.id}`);
  }
}

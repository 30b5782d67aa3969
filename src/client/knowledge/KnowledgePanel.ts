import { observeFields } from "../../shared/core/observeFields.ts";
import { Panel, type PanelPage } from "../../shared/ui/panel/Panel.ts";
import type { App } from "../app/App.ts";
import type { Draft } from "./Draft.ts";
import { EditPopup } from "./dashboard/EditPopup.ts";
import type { Knowledge } from "./Knowledge.ts";
import { MemberTab } from "./member/MemberTab.ts";

export type KnowledgeTab = "dashboardInfoTab" | "memberInfoTab";

/**
 * The side panel with what users have written about a dashboard and its members. A new one is created each
 * time it opens.
 */
export class KnowledgePanel implements PanelPage {
  readonly #app: App;
  readonly name = "knowledgebar";
  readonly panel = new Panel(this);
  readonly knowledge: Knowledge;
  readonly memberTab: MemberTab;
  tab: KnowledgeTab;
  /** The dialog that was last opened above the panel. It may already be closed. */
  popup: EditPopup | undefined = undefined;
  /** Whether the user is choosing which kind of resource to add. */
  isChoosingResource = false;

  constructor(app: App, knowledge: Knowledge, tab: KnowledgeTab) {
    this.#app = app;
    this.knowledge = knowledge;
    this.memberTab = new MemberTab(app, knowledge.selectedMember);
    this.tab = tab;
    observeFields(this);
    this.showTab(tab);
  }

  showTab(tab: KnowledgeTab): void {
    this.tab = tab;
    this.memberTab.showTopicList();
  }

  get backAction(): (() => void) | undefined {
    return this.tab === "memberInfoTab" ? this.memberTab.backAction : undefined;
  }

  /** Loads the current description first, because another user may have changed it. */
  async editDescription(): Promise<void> {
    const isKnown = await this.knowledge.dashboardInformation.load();
    if (isKnown && this.panel.isOpen) this.openEditPopup("description");
  }

  openEditPopup(kind: Draft["kind"]): void {
    this.isChoosingResource = false;
    const { dashboardInformation } = this.knowledge;
    this.popup = new EditPopup(dashboardInformation, dashboardInformation.findOrCreateDraft(kind));
  }

  openResourceChoice(): void {
    this.isChoosingResource = true;
  }

  closeResourceChoice(): void {
    this.isChoosingResource = false;
  }

  /** Call this directly in the handler of a tap. Otherwise, browsers don't let the user choose a photo. */
  async addPhoto(): Promise<void> {
    this.isChoosingResource = false;
    const photo = await this.#app.device.pickPhoto();
    if (!photo || !this.panel.isOpen) return;
    this.knowledge.dashboardInformation.findOrCreateDraft("photo").photo = photo;
    this.openEditPopup("photo");
  }

  openLink(address: string): void {
    this.#app.device.openLink(address);
  }
}

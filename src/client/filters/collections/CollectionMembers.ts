import { observeFields } from "../../../shared/core/observeFields.ts";
import type { Messages } from "../../../shared/ui/Messages.ts";
import type { PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import { MemberPicker } from "../../member-picker/MemberPicker.ts";
import { Filter } from "../../widgets/Filter.ts";
import { createPagedLoader, toFilterMember, withExclusionListener } from "../memberLoaders.ts";
import type { CollectionPages } from "./CollectionPages.ts";
import type { DimensionMembers } from "./collectionFilters.ts";
import type { CollectionNode } from "./tree/CollectionNode.ts";

/** The page on which the user selects members of one key or dimension for a new collection. */
export class CollectionMembers implements PanelPage {
  readonly name = "keyDimMemberListPanel";
  readonly #messages: Messages;
  readonly #pages: CollectionPages;
  readonly #node: CollectionNode;
  readonly picker: MemberPicker;

  constructor({ messages, texts }: App, pages: CollectionPages, node: CollectionNode) {
    this.#messages = messages;
    const { sendRequest, filterOwner } = pages.filterPanel;
    this.#pages = pages;
    this.#node = node;
    const sendAndDetectExclusion = withExclusionListener(sendRequest, () => {
      // Only use the first answer. By the next one, the user may have changed whether the members are
      // excluded.
      if (this.picker.selection.isPartial) this.picker.setExcluded(true);
    });
    this.picker = new MemberPicker(() => texts, {
      title: node.text,
      loadMembers: createPagedLoader(
        sendAndDetectExclusion,
        new Filter(node.fields),
        () => filterOwner,
      ),
      isExcluded: false,
    });
    this.picker.header.canSearch = false;
    observeFields(this);
  }

  get isChanged(): boolean {
    return this.canSave;
  }

  get changesOnDismiss(): "wait" | (() => Promise<boolean>) {
    return this.isChanged ? this.#messages.confirmDiscard : "wait";
  }

  get canSave(): boolean {
    return this.picker.selection.members.length > 0;
  }

  /** Also true if no members are selected, because that means all members. */
  get canApply(): boolean {
    const { failureMessage, isLoading } = this.picker.list;
    return !isLoading && failureMessage === undefined;
  }

  clearSelection(): void {
    this.picker.selection.clear();
    this.picker.showTab("available");
  }

  openSavePage(): Promise<void> {
    return this.#pages.openSavePage(this.#selectedMembers);
  }

  /** Applies the selected members as a filter, without saving them as a collection. */
  applyAsFilter(): Promise<void> {
    return this.#pages.applyMembersAsFilter(this.#selectedMembers);
  }

  get #selectedMembers(): DimensionMembers {
    const { isExcluded = false, selection } = this.picker;
    const { keyId, dimId = -1, text = "" } = this.#node.fields;
    const members = selection.members.map(toFilterMember);
    return { keyId, dimId, title: text, selection: { members, isExcluded, isComplete: true } };
  }
}

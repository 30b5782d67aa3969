import { observeFields } from "../../shared/core/observeFields.ts";
import { format, type Texts } from "../../shared/text/texts.ts";
import { SearchHeader } from "../../shared/ui/headers/SearchHeader.ts";
import { type LoadMembers, type Member, MemberList, type MemberPage } from "./MemberList.ts";
import { MemberSelection, type SelectionRules } from "./MemberSelection.ts";

export interface PickerOptions extends SelectionRules {
  /** The name of the key or dimension, such as "Store". */
  readonly title: string;
  readonly loadMembers: LoadMembers;
  /** The selected members. If undefined, the first answer lists them. */
  readonly selected?: readonly Member[] | undefined;
  /** `selected` may lack some members until the first answer lists them all. */
  readonly isSelectionPartial?: boolean | undefined;
  /** The number of selected members that are missing in `selected`. */
  readonly missingSelectedCount?: number | undefined;
  /** The label of the tab with the selected members. "{0}" is replaced by their number. */
  readonly selectedLabelFormat?: string | undefined;
  /** Adds a first row with this name for all members. It is ticked while no member is selected. */
  readonly allMembersLabel?: string | undefined;
  /** Whether the selected members are excluded. If undefined, there is no check box for this. */
  readonly isExcluded?: boolean | undefined;
  readonly isReadOnly?: boolean | undefined;
  /** Whether the user can change `isExcluded`. By default, only if the list isn't read-only. */
  readonly canChangeExclusion?: boolean | undefined;
  /** Adds a button that clears the selection. */
  readonly canClearSelection?: boolean | undefined;
  /**
   * Called when the user taps a member while no member is pinned. If this function is set, rows have a pin
   * instead of a check box.
   */
  readonly onOpenMember?: ((member: Member) => void) | undefined;
}

type Tab = "available" | "selected";

/** A searchable list in which the user selects members, with a tab for the selected ones. */
export class MemberPicker {
  readonly #texts: () => Texts;
  readonly #options: PickerOptions;
  readonly header: SearchHeader;
  readonly list: MemberList;
  readonly selection: MemberSelection;
  tab: Tab;
  allMembersLabel: string | undefined;
  isExcluded: boolean | undefined;

  constructor(texts: () => Texts, options: PickerOptions) {
    this.#texts = texts;
    this.#options = options;
    this.header = new SearchHeader(texts, options.title);
    this.header.placeholder = `${texts().SEARCH} ${options.title}`;
    this.header.canSearch = !options.isReadOnly;
    this.list = new MemberList(options.loadMembers);
    const { selected, isSelectionPartial = selected === undefined } = options;
    this.selection = new MemberSelection(selected, options, isSelectionPartial);
    this.tab = options.isReadOnly ? "selected" : "available";
    this.allMembersLabel = options.allMembersLabel;
    this.isExcluded = options.isExcluded;
    observeFields(this);
    this.header.events.on("searchentered", (_, text) => this.#startSearch(text));
    this.header.events.on("searchcleared", () => this.#clearSearch());
  }

  get title(): string {
    return this.#options.title;
  }

  get isReadOnly(): boolean {
    return this.#options.isReadOnly === true;
  }

  get canChangeExclusion(): boolean {
    return this.#options.canChangeExclusion ?? !this.isReadOnly;
  }

  get isSingleChoice(): boolean {
    return this.#options.isSingleChoice === true;
  }

  get canPinMembers(): boolean {
    return this.#options.onOpenMember !== undefined;
  }

  /** For example, "Selected (3)". */
  get selectedLabel(): string {
    const { isPartial, members } = this.selection;
    const { missingSelectedCount = 0 } = this.#options;
    const length = members.length + (isPartial ? missingSelectedCount : 0);
    const count =
      length === 0 && this.allMembersLabel !== undefined ? this.#texts().ALL_MEMBERS_NAME : length;
    return format(this.#options.selectedLabelFormat ?? this.#texts().SELECTED_WITH_NUM, count);
  }

  get canClearSelection(): boolean {
    const { canClearSelection = false } = this.#options;
    const hasSelection = this.selection.members.length > 0;
    return canClearSelection && !this.isReadOnly && this.tab === "selected" && hasSelection;
  }

  /** Returns the name of a member, or its code if the user has set the search to codes. */
  displayNameOf({ hostCode, name }: Member): string {
    return this.header.searchSettings.viewBy === "1" ? hostCode : name;
  }

  showTab(tab: Tab): void {
    if (!this.isReadOnly) this.tab = tab;
  }

  /** Loads the first page of all members. The answer also lists the selected ones. */
  load(): Promise<void> {
    return this.#loadFirstPage("");
  }

  async loadMore(): Promise<void> {
    this.#updateSelection(await this.list.loadMore());
  }

  retryLoading(): Promise<void> {
    return this.#loadFirstPage(this.list.searchText);
  }

  openOrToggleMember(member: Member): void {
    const { onOpenMember } = this.#options;
    if (onOpenMember && this.selection.members.length === 0) onOpenMember(member);
    else this.toggleSelected(member);
  }

  toggleSelected(member: Member): void {
    if (!this.isReadOnly) this.selection.toggle(member);
  }

  setExcluded(isExcluded: boolean): void {
    this.isExcluded = isExcluded;
  }

  /** Returns false if the text is empty, so that the search field stays open. */
  #startSearch(text: string): boolean {
    if (text === "") {
      if (this.list.failureMessage !== undefined) void this.load();
      return false;
    }
    this.tab = "available";
    void this.#loadFirstPage(text);
    return true;
  }

  #clearSearch(): void {
    this.header.title = this.title;
    if (this.list.searchText !== "") void this.load();
  }

  async #loadFirstPage(text: string): Promise<void> {
    this.#updateSelection(await this.list.loadFirstPage(text, this.header.searchSettings));
  }

  #updateSelection(page: MemberPage | undefined): void {
    if (!page) return;
    // Answers to a search may not list the selected members. Then keep those that are known.
    if (page.selected || this.list.searchText === "")
      this.selection.setInitialMembers(page.selected);
    this.selection.updateNames([...page.members, ...(page.selected ?? [])]);
  }
}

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
  readonly isSelectedPartial?: boolean | undefined;
  /** The number of selected members that are missing in `selected`. */
  readonly unnamedCount?: number | undefined;
  /** The label of the tab with the selected members. "{0}" is replaced by their number. */
  readonly selectedFormat?: string | undefined;
  /** Adds a first row with this name for all members. It is ticked while no member is selected. */
  readonly allName?: string | undefined;
  /** Whether the selected members are excluded. If undefined, there is no check box for this. */
  readonly isExcluded?: boolean | undefined;
  readonly isReadOnly?: boolean | undefined;
  /** Whether the user can change `isExcluded`. By default, only if the list isn't read-only. */
  readonly canChangeExclusion?: boolean | undefined;
  /** Adds a button that clears the selection. */
  readonly canClear?: boolean | undefined;
  /**
   * Called when the user taps a member while no member is pinned. If this function is set, rows have a pin
   * instead of a check box. Once a member is pinned, taps pin further members.
   */
  readonly onGoTo?: ((member: Member) => void) | undefined;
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
  allName: string | undefined;
  isExcluded: boolean | undefined;

  constructor(texts: () => Texts, options: PickerOptions) {
    this.#texts = texts;
    this.#options = options;
    this.header = new SearchHeader(texts, options.title);
    this.header.placeholder = `${texts().SEARCH} ${options.title}`;
    this.header.allowSearch = !options.isReadOnly;
    this.list = new MemberList(options.loadMembers);
    const { selected, isSelectedPartial = selected === undefined } = options;
    this.selection = new MemberSelection(selected, options, isSelectedPartial);
    this.tab = options.isReadOnly ? "selected" : "available";
    this.allName = options.allName;
    this.isExcluded = options.isExcluded;
    observeFields(this);
    this.header.events.on("searchentered", (_, text) => this.#search(text));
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

  get isSingle(): boolean {
    return this.#options.isSingle === true;
  }

  get hasPins(): boolean {
    return this.#options.onGoTo !== undefined;
  }

  /** "Selected (3)" */
  get selectedText(): string {
    const { isPartial, members } = this.selection;
    const { unnamedCount = 0 } = this.#options;
    const length = members.length + (isPartial ? unnamedCount : 0);
    const count =
      length === 0 && this.allName !== undefined ? this.#texts().ALL_MEMBERS_NAME : length;
    return format(this.#options.selectedFormat ?? this.#texts().SELECTED_WITH_NUM, count);
  }

  get canClear(): boolean {
    const { canClear = false } = this.#options;
    const hasSome = this.selection.members.length > 0;
    return canClear && !this.isReadOnly && this.tab === "selected" && hasSome;
  }

  /** Returns the name of a member, or its code if the user has set the search to codes. */
  textOf({ hostCode, name }: Member): string {
    return this.header.searchSettings.viewBy === "1" ? hostCode : name;
  }

  showTab(tab: Tab): void {
    if (!this.isReadOnly) this.tab = tab;
  }

  /** Loads the first page of all members. The answer also lists the selected ones. */
  load(): Promise<void> {
    return this.#load("");
  }

  async loadMore(): Promise<void> {
    this.#updateSelection(await this.list.loadMore());
  }

  retry(): Promise<void> {
    return this.#load(this.list.text);
  }

  tap(member: Member): void {
    const { onGoTo } = this.#options;
    if (onGoTo && this.selection.members.length === 0) onGoTo(member);
    else this.toggle(member);
  }

  toggle(member: Member): void {
    if (!this.isReadOnly) this.selection.toggle(member);
  }

  setExcluded(isExcluded: boolean): void {
    this.isExcluded = isExcluded;
  }

  /** Returns false if the text is empty, so that the search field stays open. */
  #search(text: string): boolean {
    if (text === "") {
      if (this.list.failure !== undefined) void this.load();
      return false;
    }
    this.tab = "available";
    void this.#load(text);
    return true;
  }

  #clearSearch(): void {
    this.header.title = this.title;
    if (this.list.text !== "") void this.load();
  }

  async #load(text: string): Promise<void> {
    this.#updateSelection(await this.list.load(text, this.header.searchSettings));
  }

  #updateSelection(page: MemberPage | undefined): void {
    if (!page) return;
    // The answer to a search may not list the selected members.
    if (page.selected || this.list.text === "")
      this.selection.completeInitialMembers(page.selected);
    this.selection.updateNames([...page.members, ...(page.selected ?? [])]);
  }
}

import { observeFields } from "../../shared/core/observeFields.ts";
import { format, type Texts } from "../../shared/text/texts.ts";
import { SearchHeader } from "../../shared/ui/headers/SearchHeader.ts";
import { type AskForMembers, type Member, MemberList, type MemberPage } from "./MemberList.ts";
import { MemberSelection, type SelectionRules } from "./MemberSelection.ts";

export interface PickerOptions extends SelectionRules {
  /** What the members are of, such as "Store". */
  readonly title: string;
  readonly ask: AskForMembers;
  /** The members chosen already. Without them, the first answer tells. */
  readonly selected?: readonly Member[] | undefined;
  /** There may be more of them, which the first answer tells. */
  readonly isSelectedPartial?: boolean | undefined;
  /** How many more there are until then. */
  readonly unnamedCount?: number | undefined;
  /** Names the list of chosen members; "{0}" stands for their number. */
  readonly selectedFormat?: string | undefined;
  /** Names a first row for all members. It is ticked as long as no member is. */
  readonly allName?: string | undefined;
  /** Whether the chosen members are left out. Without it, that is not asked. */
  readonly isExcluded?: boolean | undefined;
  /** The chosen members can be looked at only. */
  readonly isReadOnly?: boolean | undefined;
  /** Whether they are left out can be changed. Without it, that goes with the members. */
  readonly canTurn?: boolean | undefined;
  /** Offers to clear the list of chosen members. */
  readonly canClear?: boolean | undefined;
  /**
   * Where a tap leads to a member as long as none is pinned. Rows then have a pin in place of a box,
   * and the first pin makes further taps pin, too.
   */
  readonly onGoTo?: ((member: Member) => void) | undefined;
}

type Tab = "available" | "selected";

/** Two lists, of the members there are and of those that are chosen, and a search. */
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
    this.list = new MemberList(options.ask);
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

  get canTurn(): boolean {
    return this.#options.canTurn ?? !this.isReadOnly;
  }

  get isSingle(): boolean {
    return this.#options.isSingle === true;
  }

  get hasPins(): boolean {
    return this.#options.onGoTo !== undefined;
  }

  /** Such as "Selected (3)". */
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

  /** Names members by their codes once the user has chosen to search for codes. */
  textOf({ hostCode, name }: Member): string {
    return this.header.searchSettings.viewBy === "1" ? hostCode : name;
  }

  show(tab: Tab): void {
    if (!this.isReadOnly) this.tab = tab;
  }

  /** Lists all members. The server also names all that are chosen. */
  load(): Promise<void> {
    return this.#load("");
  }

  async loadMore(): Promise<void> {
    this.#take(await this.list.loadMore());
  }

  /** Asks again what has failed. */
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

  exclude(isExcluded: boolean): void {
    this.isExcluded = isExcluded;
  }

  /** False keeps the search open: there is nothing to search for. */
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
    this.#take(await this.list.load(text, this.header.searchSettings));
  }

  #take(page: MemberPage | undefined): void {
    if (!page) return;
    // A search need not tell who is chosen.
    if (page.selected || this.list.text === "") this.selection.complete(page.selected);
    this.selection.takeNames([...page.members, ...(page.selected ?? [])]);
  }
}

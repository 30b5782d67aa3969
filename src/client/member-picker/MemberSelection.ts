import { observeFields } from "../../shared/core/observeFields.ts";
import type { Member } from "./MemberList.ts";

export interface SelectionRules {
  /** Selecting a member replaces the previous one. */
  readonly isSingleChoice?: boolean | undefined;
  /** Whether a member can't be selected together with others, such as an average. */
  readonly mustBeSelectedAlone?: ((member: Member) => boolean) | undefined;
}

type Edit = (members: readonly Member[]) => readonly Member[];

/** The selected members, in the order in which they were selected. */
export class MemberSelection {
  readonly #rules: SelectionRules;
  #initial: readonly Member[];
  #isInitialPartial: boolean;
  /**
   * The user's changes. They are repeated when the server has listed all members that were initially
   * selected.
   */
  #edits: readonly Edit[] = [];
  members: readonly Member[];
  /** More members may be selected, but the server has not listed them yet. */
  isPartial: boolean;

  constructor(members: readonly Member[] = [], rules: SelectionRules, isPartial: boolean) {
    this.#rules = rules;
    this.#initial = members;
    this.#isInitialPartial = isPartial;
    this.members = members;
    this.isPartial = isPartial;
    observeFields(this);
  }

  get hostCodes(): ReadonlySet<string> {
    return new Set(this.members.map(({ hostCode }) => hostCode));
  }

  /** False if the user has selected the initial members again. */
  get isChanged(): boolean {
    const { hostCodes } = this;
    const containsInitialMembers = this.#initial.every(({ hostCode }) => hostCodes.has(hostCode));
    return !containsInitialMembers || hostCodes.size !== this.#initial.length;
  }

  get wasInitiallyEmpty(): boolean {
    return this.#initial.length === 0;
  }

  toggle(member: Member): void {
    const { isSingleChoice, mustBeSelectedAlone = () => false } = this.#rules;
    const isChosen = !isSingleChoice && this.hostCodes.has(member.hostCode);
    this.#applyEdit((before) => {
      if (isSingleChoice) return [member];
      const others = before.filter(({ hostCode }) => hostCode !== member.hostCode);
      if (isChosen) return others;
      return mustBeSelectedAlone(member)
        ? [member]
        : [...others.filter((each) => !mustBeSelectedAlone(each)), member];
    });
  }

  /** Also clears selected members that the server has not listed yet. */
  clear(): void {
    this.#applyEdit(() => []);
    this.isPartial = false;
  }

  /**
   * Call when the server has listed all members that were initially selected. Repeats the user's changes to
   * them.
   */
  setInitialMembers(members = this.#initial): void {
    if (!this.isPartial) return;
    const codes = new Set(members.map(({ hostCode }) => hostCode));
    // If the server no longer has one of the initial members, keep it in `#initial`. The selection then
    // counts as changed, so the user can apply it.
    const isAnyMissing = this.#initial.some(({ hostCode }) => !codes.has(hostCode));
    if (!isAnyMissing) {
      this.#initial = members;
      this.#isInitialPartial = false;
    }
    this.isPartial = false;
    this.members = this.#edits.reduce((before, edit) => edit(before), members);
  }

  revertChanges(): void {
    this.#edits = [];
    this.members = this.#initial;
    this.isPartial = this.#isInitialPartial;
  }

  /** Forgets which members are selected, because the server will list them again. */
  clearUntilLoaded(): void {
    this.#initial = [];
    this.#isInitialPartial = true;
    this.revertChanges();
  }

  #applyEdit(edit: Edit): void {
    this.#edits = [...this.#edits, edit];
    this.members = edit(this.members);
  }

  /** Adds the names of selected members of which only the code was known. */
  updateNames(listedMembers: readonly Member[]): void {
    const { hostCodes } = this;
    const named = listedMembers.filter(({ hostCode }) => hostCodes.has(hostCode));
    if (named.length === 0) return;
    const byCode = new Map(named.map((member) => [member.hostCode, member]));
    this.members = this.members.map((member) => byCode.get(member.hostCode) ?? member);
  }
}

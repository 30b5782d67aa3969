import { observeFields } from "../../shared/core/observeFields.ts";
import type { Member } from "./MemberList.ts";

export interface SelectionRules {
  /** Choosing one takes the place of the one before. */
  readonly isSingle?: boolean | undefined;
  /** A member that can't be chosen together with others, such as an average. */
  readonly standsAlone?: ((member: Member) => boolean) | undefined;
}

type Edit = (members: readonly Member[]) => readonly Member[];

/** The members that are chosen, in the order in which that happened. */
export class MemberSelection {
  readonly #rules: SelectionRules;
  #initial: readonly Member[];
  #isInitialPartial: boolean;
  /** What the user has done since. */
  #edits: readonly Edit[] = [];
  members: readonly Member[];
  /** More may be chosen than these: the server has yet to name them. */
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

  /** Other members are chosen than at first. */
  get isChanged(): boolean {
    const { hostCodes } = this;
    const isKept = this.#initial.every(({ hostCode }) => hostCodes.has(hostCode));
    return !isKept || hostCodes.size !== this.#initial.length;
  }

  get wasEmpty(): boolean {
    return this.#initial.length === 0;
  }

  toggle(member: Member): void {
    const { isSingle, standsAlone = () => false } = this.#rules;
    const isChosen = !isSingle && this.hostCodes.has(member.hostCode);
    this.#edit((before) => {
      if (isSingle) return [member];
      const others = before.filter(({ hostCode }) => hostCode !== member.hostCode);
      if (isChosen) return others;
      return standsAlone(member)
        ? [member]
        : [...others.filter((each) => !standsAlone(each)), member];
    });
  }

  /** Whoever was chosen, none is left. */
  clear(): void {
    this.#edit(() => []);
    this.isPartial = false;
  }

  /** The server names all that were chosen at first. What the user has done since still holds. */
  complete(members = this.#initial): void {
    if (!this.isPartial) return;
    const codes = new Set(members.map(({ hostCode }) => hostCode));
    // Who is not among them is gone by now, and yet chosen until that is told.
    const isAnyGone = this.#initial.some(({ hostCode }) => !codes.has(hostCode));
    if (!isAnyGone) {
      this.#initial = members;
      this.#isInitialPartial = false;
    }
    this.isPartial = false;
    this.members = this.#edits.reduce((before, edit) => edit(before), members);
  }

  /** Back to what was chosen at first. */
  drop(): void {
    this.#edits = [];
    this.members = this.#initial;
    this.isPartial = this.#isInitialPartial;
  }

  /** The server tells anew who is chosen. */
  forget(): void {
    this.#initial = [];
    this.#isInitialPartial = true;
    this.drop();
  }

  #edit(edit: Edit): void {
    this.#edits = [...this.#edits, edit];
    this.members = edit(this.members);
  }

  /** Some are known by their code alone until the list names them. */
  takeNames(listed: readonly Member[]): void {
    const { hostCodes } = this;
    const named = listed.filter(({ hostCode }) => hostCodes.has(hostCode));
    if (named.length === 0) return;
    const byCode = new Map(named.map((member) => [member.hostCode, member]));
    this.members = this.members.map((member) => byCode.get(member.hostCode) ?? member);
  }
}

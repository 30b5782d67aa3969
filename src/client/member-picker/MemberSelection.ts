import { makeAutoObservable, observableRef } from "mobx";
import type { Member } from "./MemberList.ts";

export interface SelectionRules {
  /** Choosing one takes the place of the one before. */
  readonly isSingle?: boolean | undefined;
  /** A member that can't be chosen together with others, such as an average. */
  readonly standsAlone?: ((member: Member) => boolean) | undefined;
}

/** The members that are chosen, in the order in which that happened. */
export class MemberSelection {
  readonly #rules: SelectionRules;
  #initial: readonly Member[];
  members: readonly Member[];

  constructor(members: readonly Member[] = [], rules: SelectionRules = {}) {
    this.#rules = rules;
    this.#initial = members;
    this.members = members;
    makeAutoObservable(this, { members: observableRef }, { autoBind: true });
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
    if (isSingle) {
      this.members = [member];
    } else if (this.hostCodes.has(member.hostCode)) {
      this.members = this.members.filter(({ hostCode }) => hostCode !== member.hostCode);
    } else {
      const others = standsAlone(member) ? [] : this.members.filter((each) => !standsAlone(each));
      this.members = [...others, member];
    }
  }

  clear(): void {
    this.members = [];
  }

  /** What is chosen already, as the server tells. */
  begin(members: readonly Member[]): void {
    this.#initial = members;
    this.members = members;
  }

  /** Back to what was chosen at first. */
  drop(): void {
    this.members = this.#initial;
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

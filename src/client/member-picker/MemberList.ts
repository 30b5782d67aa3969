import { Latest } from "../../shared/core/Latest.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { SearchSettings } from "../../shared/ui/headers/SearchHeader.ts";

export interface Member {
  readonly hostCode: string;
  readonly name: string;
}

export interface MemberQuestion {
  /** What the user searches for, as typed; empty for all members. */
  readonly text: string;
  readonly settings: SearchSettings;
  /** Counts from 0. It moves on only when a page has arrived. */
  readonly page: number;
  /** How many members are listed already. */
  readonly listed: number;
}

export interface MemberPage {
  readonly members: readonly Member[];
  /** Those that are chosen now, if the answer tells them. */
  readonly selected?: readonly Member[];
  readonly hasMore?: boolean;
}

export type MemberAnswer =
  | { readonly ok: true; readonly data: MemberPage | null }
  /** The message is for the user. It can be empty. */
  | { readonly ok: false; readonly message: string };

export type AskForMembers = (
  question: MemberQuestion,
  signal: AbortSignal,
) => Promise<MemberAnswer>;

/** The members to choose from, as they come from the server: all or those found, page by page. */
export class MemberList {
  readonly #ask: AskForMembers;
  readonly #latest = new Latest();
  #question: MemberQuestion | undefined;
  /** The codes of those listed. */
  #known = new Set<string>();
  /** What the list was searched for. */
  text = "";
  members: readonly Member[] = [];
  hasMore = false;
  isLoading = false;
  /** Why the last question brought nothing. It can be empty: not every failure has a message. */
  failure: string | undefined;

  constructor(ask: AskForMembers) {
    this.#ask = ask;
    observeFields(this);
  }

  /** Begins anew. The page comes back once it is taken over; without one there is nothing new. */
  load(text: string, settings: SearchSettings): Promise<MemberPage | undefined> {
    this.text = text;
    this.members = [];
    this.#known = new Set();
    this.hasMore = false;
    return this.#load({ text, settings, page: 0, listed: 0 });
  }

  async loadMore(): Promise<MemberPage | undefined> {
    if (!this.#question || !this.hasMore || this.isLoading) return undefined;
    const { page, ...search } = this.#question;
    return this.#load({ ...search, page: page + 1, listed: this.members.length });
  }

  async #load(question: MemberQuestion): Promise<MemberPage | undefined> {
    const signal = this.#latest.next();
    if (question.page === 0) this.#question = question;
    this.isLoading = true;
    this.failure = undefined;
    const answer = await this.#ask(question, signal);
    if (signal.aborted) return undefined;
    this.isLoading = false;
    if (!answer.ok) {
      this.failure = answer.message;
      return undefined;
    }
    const page = answer.data ?? { members: [] };
    this.#question = question;
    this.members = this.members.concat(page.members.filter(this.#note));
    this.hasMore = page.hasMore ?? false;
    return page;
  }

  /**
   * Takes note of a member, and tells whether it is new: without `privateCollections`, each page begins again
   * from the first one.
   */
  readonly #note = ({ hostCode }: Member): boolean => {
    const isNew = !this.#known.has(hostCode);
    this.#known.add(hostCode);
    return isNew;
  };
}

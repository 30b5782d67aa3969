import { LatestRequest } from "../../shared/core/LatestRequest.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { SearchSettings } from "../../shared/ui/headers/SearchHeader.ts";

export interface Member {
  readonly hostCode: string;
  readonly name: string;
}

export interface MemberRequest {
  /** The text to search for. Empty for all members. */
  readonly text: string;
  readonly settings: SearchSettings;
  /** Starts at 0. */
  readonly page: number;
  readonly listed: number;
}

export interface MemberPage {
  readonly members: readonly Member[];
  /** All selected members. Undefined if the answer doesn't list them. */
  readonly selected?: readonly Member[];
  readonly hasMore?: boolean;
}

export type MemberAnswer =
  | { readonly ok: true; readonly data: MemberPage | null }
  /** The message is for the user. If it is empty, a general message is shown. */
  | { readonly ok: false; readonly message: string };

export type LoadMembers = (question: MemberRequest, signal: AbortSignal) => Promise<MemberAnswer>;

/** The available members or the results of a search, loaded page by page. */
export class MemberList {
  readonly #loadMembers: LoadMembers;
  readonly #latest = new LatestRequest();
  #request: MemberRequest | undefined;
  #known = new Set<string>();
  /** Empty if the list contains all members. */
  text = "";
  members: readonly Member[] = [];
  hasMore = false;
  isLoading = false;
  /** Undefined if the last request succeeded. Can be empty if it failed. */
  failure: string | undefined;

  constructor(ask: LoadMembers) {
    this.#loadMembers = ask;
    observeFields(this);
  }

  /**
   * Clears the list and loads its first page. Returns undefined if that fails, or if a later request has
   * replaced this one.
   */
  load(text: string, settings: SearchSettings): Promise<MemberPage | undefined> {
    this.text = text;
    this.members = [];
    this.#known = new Set();
    this.hasMore = false;
    return this.#load({ text, settings, page: 0, listed: 0 });
  }

  async loadMore(): Promise<MemberPage | undefined> {
    if (!this.#request || !this.hasMore || this.isLoading) return undefined;
    const { page, ...search } = this.#request;
    return this.#load({ ...search, page: page + 1, listed: this.members.length });
  }

  async #load(question: MemberRequest): Promise<MemberPage | undefined> {
    const signal = this.#latest.next();
    if (question.page === 0) this.#request = question;
    this.isLoading = true;
    this.failure = undefined;
    const answer = await this.#loadMembers(question, signal);
    if (signal.aborted) return undefined;
    this.isLoading = false;
    if (!answer.ok) {
      this.failure = answer.message;
      return undefined;
    }
    const page = answer.data ?? { members: [] };
    this.#request = question;
    this.members = this.members.concat(page.members.filter(this.#addIfNew));
    this.hasMore = page.hasMore ?? false;
    return page;
  }

  /**
   * Returns whether the member is new. Servers without `privateCollections` send the earlier members again
   * with each page.
   */
  readonly #addIfNew = ({ hostCode }: Member): boolean => {
    const isNew = !this.#known.has(hostCode);
    this.#known.add(hostCode);
    return isNew;
  };
}

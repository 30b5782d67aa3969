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
  readonly loadedCount: number;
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

export type LoadMembers = (request: MemberRequest, signal: AbortSignal) => Promise<MemberAnswer>;

/** The available members or the results of a search, loaded page by page. */
export class MemberList {
  readonly #loadMembers: LoadMembers;
  readonly #latestRequest = new LatestRequest();
  #lastRequest: MemberRequest | undefined;
  #knownCodes = new Set<string>();
  /** Empty if the list contains all members. */
  searchText = "";
  members: readonly Member[] = [];
  hasMore = false;
  isLoading = false;
  /** Undefined if the last request succeeded. Can be empty if it failed. */
  failureMessage: string | undefined;

  constructor(loadMembers: LoadMembers) {
    this.#loadMembers = loadMembers;
    observeFields(this);
  }

  /**
   * Clears the list and loads its first page. Returns undefined if that fails, or if a later request has
   * replaced this one.
   */
  loadFirstPage(text: string, settings: SearchSettings): Promise<MemberPage | undefined> {
    this.searchText = text;
    this.members = [];
    this.#knownCodes = new Set();
    this.hasMore = false;
    return this.#loadPage({ text, settings, page: 0, loadedCount: 0 });
  }

  async loadMore(): Promise<MemberPage | undefined> {
    if (!this.#lastRequest || !this.hasMore || this.isLoading) return undefined;
    const { page, ...search } = this.#lastRequest;
    return this.#loadPage({ ...search, page: page + 1, loadedCount: this.members.length });
  }

  async #loadPage(request: MemberRequest): Promise<MemberPage | undefined> {
    const signal = this.#latestRequest.nextSignal();
    if (request.page === 0) this.#lastRequest = request;
    this.isLoading = true;
    this.failureMessage = undefined;
    const answer = await this.#loadMembers(request, signal);
    if (signal.aborted) return undefined;
    this.isLoading = false;
    if (!answer.ok) {
      this.failureMessage = answer.message;
      return undefined;
    }
    const page = answer.data ?? { members: [] };
    this.#lastRequest = request;
    this.members = this.members.concat(page.members.filter(this.#addToKnownCodes));
    this.hasMore = page.hasMore ?? false;
    return page;
  }

  /**
   * Returns whether the member is new. Servers without `privateCollections` send the earlier members again
   * with each page.
   */
  readonly #addToKnownCodes = ({ hostCode }: Member): boolean => {
    const isNew = !this.#knownCodes.has(hostCode);
    this.#knownCodes.add(hostCode);
    return isNew;
  };
}

import { isObject, toObject } from "../../../shared/core/json.ts";
import { LatestRequest } from "../../../shared/core/LatestRequest.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readList, readTextOrNumber } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import type { RequestFields } from "../../connection/Connection.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { MemberReference } from "../../widgets/TappedMember.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { Draft, type StoredDraft } from "../Draft.ts";
import { type Items, readItems } from "../items.ts";
import { errorMessageOf, readAnswerOrAlert, sendDraftOnce } from "../sendDraft.ts";

export interface Topic extends Items {
  readonly id: unknown;
  readonly title: string;
}

/** Identifies a member in requests. */
export interface MemberIdentity {
  readonly hostCode: string | undefined;
  readonly memberDescription: string;
  readonly keyId: number | undefined;
  /** For a member of the key itself, this is -1, or undefined if the widget only shows such members. */
  readonly dimId: number | undefined;
}

/** What users have written about a member, and the unsaved draft of this user. */
export class MemberInformation {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly identity: MemberIdentity;
  readonly #requests = new LatestRequest();
  topics: readonly Topic[] = [];
  state: "loading" | "failed" | "ready" = "loading";
  draft: Draft;

  constructor(
    app: App,
    dashboard: Dashboard,
    identity: MemberIdentity,
    draft: StoredDraft = { kind: "comment" },
  ) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.identity = identity;
    this.draft = new Draft(dashboard.historyEntry.saveSoon, draft);
    observeFields(this);
  }

  get name(): string {
    return this.identity.memberDescription.trim();
  }

  isAbout(identity: MemberIdentity): boolean {
    return JSON.stringify(this.identity) === JSON.stringify(identity);
  }

  /** Loads the topics in the background, so that the user can continue. */
  async load(): Promise<void> {
    if (this.state === "failed") this.state = "loading";
    const answer = await this.#app.dashboards.requestData(this.#requestFields, {
      mask: false,
      signal: AbortSignal.any([this.#dashboard.closed, this.#requests.nextSignal()]),
      isRepeatable: true,
    });
    if (!answer.ok && answer.reason === "replaced") return;
    if (answer.ok && errorMessageOf(answer) === undefined) {
      this.topics = this.#readTopics(answer.data);
      this.state = "ready";
    } else if (this.state === "loading") {
      this.state = "failed";
    }
  }

  discardDraft(): void {
    const { historyEntry, saveToHistory } = this.#dashboard;
    this.draft = new Draft(historyEntry.saveSoon, { kind: "comment" });
    saveToHistory();
  }

  /**
   * Adds the user's draft to this topic, and starts a new draft. After a failure, returns false, and the
   * draft remains.
   */
  async saveDraftTo(topic: Topic): Promise<boolean> {
    const { dimId, ...otherFields } = this.identity;
    const hasNoDimension = dimId === undefined || dimId === -1;
    const subjectFields = {
      updateType: "member",
      ...otherFields,
      ...(hasNoDimension ? { isKeyListMember: true } : { dimId }),
      topicId: String(topic.id),
    };
    // Abort a running `load`. Its answer would not contain the new item, which would disappear again.
    this.#requests.abort();
    const items = await sendDraftOnce(this.#app, subjectFields, this.draft, topic, () =>
      this.#reloadTopic(topic),
    );
    if (!items) return false;
    this.topics = this.topics.map((each) => (each.id === topic.id ? { ...each, ...items } : each));
    this.discardDraft();
    return true;
  }

  /**
   * Loads all topics, and returns the current version of this one. After a failure, shows a message and
   * returns undefined.
   */
  async #reloadTopic({ id }: Topic): Promise<Topic | undefined> {
    const data = readAnswerOrAlert(
      this.#app,
      await this.#app.dashboards.requestData(this.#requestFields),
    );
    return this.#readTopics(data).find((topic) => topic.id === id);
  }

  /** Servers expect `hideMask` in all of these requests, even if the client shows its mask. */
  get #requestFields(): RequestFields {
    return { resource: "kman", infoType: "member", hideMask: true, ...this.identity };
  }

  #readTopics(data: unknown): readonly Topic[] {
    const { baseUrl } = this.#app.connection;
    const readTopic = (value: unknown): Topic | undefined => {
      if (!isObject(value)) return undefined;
      const { id, title, resources, comments } = value;
      return {
        id,
        title: readTextOrNumber(title) ?? "",
        ...readItems({ resources, comments }, baseUrl),
      };
    };
    return readList(readTopic)(toObject(data).topics) ?? [];
  }
}

/** If the member has no key or dimension, uses those of the widget's group-by. */
export function memberIdentityOf(widget: Widget, member: MemberReference): MemberIdentity {
  const { firstBy, showsKeyMembers } = widget;
  return {
    hostCode: member.hostCode,
    memberDescription: member.name,
    keyId: member.keyId ?? firstBy?.keyId,
    dimId:
      member.dimId === -1 && showsKeyMembers ? undefined : (member.dimId ?? firstBy?.dimId ?? -1),
  };
}

import { isObject, toObject } from "../../../shared/core/json.ts";
import { Latest } from "../../../shared/core/Latest.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readList, readWord } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import type { RequestFields } from "../../connection/Connection.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { MemberReference } from "../../widgets/TappedMember.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { Draft, type KeptDraft } from "../Draft.ts";
import { type Items, readItems } from "../items.ts";
import { addDraft, findRefusal, readOrTell } from "../sendDraft.ts";

export interface Topic extends Items {
  readonly id: unknown;
  readonly title: string;
}

/** By what the server finds a member. */
export interface Reference {
  readonly hostCode: string | undefined;
  readonly memberDescription: string;
  readonly keyId: number | undefined;
  /** A key's own members have -1, and in lists of them none. */
  readonly dimId: number | undefined;
}

/** What people have written about one member, and may add to it. */
export class MemberInformation {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly reference: Reference;
  readonly #questions = new Latest();
  topics: readonly Topic[] = [];
  state: "loading" | "failed" | "ready" = "loading";
  draft: Draft;

  constructor(
    app: App,
    dashboard: Dashboard,
    reference: Reference,
    draft: KeptDraft = { kind: "comment" },
  ) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.reference = reference;
    this.draft = new Draft(dashboard.entry.rememberSoon, draft);
    observeFields(this);
  }

  get name(): string {
    return this.reference.memberDescription.trim();
  }

  isAbout(reference: Reference): boolean {
    return JSON.stringify(this.reference) === JSON.stringify(reference);
  }

  /** The user goes on meanwhile. */
  async load(): Promise<void> {
    if (this.state === "failed") this.state = "loading";
    const answer = await this.#app.dashboards.ask(this.#question, {
      mask: false,
      signal: AbortSignal.any([this.#dashboard.closed, this.#questions.next()]),
      isRepeatable: true,
    });
    if (!answer.ok && answer.reason === "replaced") return;
    if (answer.ok && findRefusal(answer) === undefined) {
      this.topics = this.#readTopics(answer.data);
      this.state = "ready";
    } else if (this.state === "loading") {
      this.state = "failed";
    }
  }

  dropDraft(): void {
    const { entry, remember } = this.#dashboard;
    this.draft = new Draft(entry.rememberSoon, { kind: "comment" });
    remember();
  }

  /** Adds the draft to one of the topics. False after a failure: the draft then stays. */
  async save(topic: Topic): Promise<boolean> {
    const { dimId, ...named } = this.reference;
    const isOfKey = dimId === undefined || dimId === -1;
    const about = {
      updateType: "member",
      ...named,
      ...(isOfKey ? { isKeyListMember: true } : { dimId }),
      topicId: String(topic.id),
    };
    // What was asked for before does not know of this yet, and would take it out of view again.
    this.#questions.end();
    const items = await addDraft(this.#app, about, this.draft, topic, () => this.#lookAt(topic));
    if (!items) return false;
    this.topics = this.topics.map((each) => (each.id === topic.id ? { ...each, ...items } : each));
    this.dropDraft();
    return true;
  }

  /** As the server tells it now. Undefined after a failure, of which the user then knows. */
  async #lookAt({ id }: Topic): Promise<Topic | undefined> {
    const given = readOrTell(this.#app, await this.#app.dashboards.ask(this.#question));
    return this.#readTopics(given).find((topic) => topic.id === id);
  }

  /** Servers know it in this form alone, whether or not the user waits under the mask. */
  get #question(): RequestFields {
    return { resource: "kman", infoType: "member", hideMask: true, ...this.reference };
  }

  #readTopics(data: unknown): readonly Topic[] {
    const { baseUrl } = this.#app.connection;
    const readTopic = (given: unknown): Topic | undefined => {
      if (!isObject(given)) return undefined;
      const { id, title, resources, comments } = given;
      return { id, title: readWord(title) ?? "", ...readItems({ resources, comments }, baseUrl) };
    };
    return readList(readTopic)(toObject(data).topics) ?? [];
  }
}

/** What the tap does not tell is as the widget is grouped. */
export function referTo(widget: Widget, member: MemberReference): Reference {
  const { firstBy, isKeyListOn } = widget;
  return {
    hostCode: member.hostCode,
    memberDescription: member.name,
    keyId: member.keyId ?? firstBy?.keyId,
    dimId: member.dimId === -1 && isKeyListOn ? undefined : (member.dimId ?? firstBy?.dimId ?? -1),
  };
}

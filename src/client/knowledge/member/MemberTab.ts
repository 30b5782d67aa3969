import { observeFields } from "../../../shared/core/observeFields.ts";
import { shareRunningCall } from "../../../shared/core/shareRunningCall.ts";
import { dateFormatsOf } from "../../../shared/text/dateFormats.ts";
import type { App } from "../../app/App.ts";
import { type Item, sortItems } from "../items.ts";
import type { MemberInformation, Topic } from "./MemberInformation.ts";

/** The state of the tab about a member: the list of its topics, one topic, or the form that adds to it. */
export class MemberTab {
  readonly #app: App;
  /** Undefined if the user hasn't tapped a member. */
  readonly member: MemberInformation | undefined;
  /** The topic as it was when the user selected it. `topic` is its current version. */
  chosen: Topic | undefined = undefined;
  isAdding = false;

  constructor(app: App, member: MemberInformation | undefined) {
    this.#app = app;
    this.member = member;
    observeFields(this);
  }

  get topics(): readonly Topic[] {
    return this.member?.topics ?? [];
  }

  /** The selected topic, or the only one. */
  get topic(): Topic | undefined {
    const { chosen, topics } = this;
    if (chosen) return topics.find(({ id }) => id === chosen.id);
    return topics.length === 1 ? topics[0] : undefined;
  }

  get items(): readonly Item[] {
    return this.topic ? sortItems(this.topic) : [];
  }

  get label(): string {
    const { texts } = this.#app;
    if (!this.member) return texts.NO_MEMBER_SELECTED;
    if (this.isAdding) return texts.KMAN_ADD_MEMBER_ITEM;
    if (this.topic) return this.topic.title;
    return this.topics.length > 0 ? texts.KMAN_TOPICS_LIST : texts.KMAN_NO_MEMBER_TOPICS;
  }

  get dateFormat(): string {
    return dateFormatsOf(this.#app.entrance.language).kmanFormat;
  }

  get backAction(): (() => void) | undefined {
    const isInside = this.isAdding || (this.topic !== undefined && this.topics.length > 1);
    return isInside ? this.back : undefined;
  }

  /** Call when the tab opens. Shows the list of topics, and loads it again after a failure. */
  reset(): void {
    this.chosen = undefined;
    this.isAdding = false;
    if (this.member?.state === "failed") void this.member.load();
  }

  choose(topic: Topic): void {
    this.chosen = topic;
  }

  add(): void {
    this.chosen = this.topic;
    this.isAdding = true;
  }

  back(): void {
    if (this.isAdding) this.isAdding = false;
    else this.chosen = undefined;
  }

  async pickPhoto(): Promise<void> {
    const draft = this.member?.draft;
    const photo = await this.#app.device.pickPhoto();
    if (draft && photo) draft.photo = photo;
  }

  cancel(): void {
    this.member?.discardDraft();
    this.isAdding = false;
  }

  readonly save = shareRunningCall(async () => {
    const { member, topic } = this;
    if (member && topic && (await member.save(topic))) this.isAdding = false;
  });
}

import { observeFields } from "../../../shared/core/observeFields.ts";
import { shareRunningCall } from "../../../shared/core/shareRunningCall.ts";
import { dateFormatsOf } from "../../../shared/text/dateFormats.ts";
import type { App } from "../../app/App.ts";
import { type Item, listNewestFirst } from "../items.ts";
import type { MemberInformation, Topic } from "./MemberInformation.ts";

/** The state of the tab about a member: the list of its topics, one topic, or the form that adds to it. */
export class MemberTab {
  readonly #app: App;
  /** Undefined if the user hasn't tapped a member. */
  readonly member: MemberInformation | undefined;
  /** The topic as it was when the user selected it. `currentTopic` also contains later changes. */
  selectedTopic: Topic | undefined = undefined;
  isAddFormOpen = false;

  constructor(app: App, member: MemberInformation | undefined) {
    this.#app = app;
    this.member = member;
    observeFields(this);
  }

  get topics(): readonly Topic[] {
    return this.member?.topics ?? [];
  }

  /** The selected topic, or the only one. */
  get currentTopic(): Topic | undefined {
    const { selectedTopic, topics } = this;
    if (selectedTopic) return topics.find(({ id }) => id === selectedTopic.id);
    return topics.length === 1 ? topics[0] : undefined;
  }

  get items(): readonly Item[] {
    return this.currentTopic ? listNewestFirst(this.currentTopic) : [];
  }

  get subtitle(): string {
    const { texts } = this.#app;
    if (!this.member) return texts.NO_MEMBER_SELECTED;
    if (this.isAddFormOpen) return texts.KMAN_ADD_MEMBER_ITEM;
    if (this.currentTopic) return this.currentTopic.title;
    return this.topics.length > 0 ? texts.KMAN_TOPICS_LIST : texts.KMAN_NO_MEMBER_TOPICS;
  }

  get dateFormat(): string {
    return dateFormatsOf(this.#app.entrance.language).commentFormat;
  }

  get backAction(): (() => void) | undefined {
    const isInside =
      this.isAddFormOpen || (this.currentTopic !== undefined && this.topics.length > 1);
    return isInside ? this.goBack : undefined;
  }

  /** Call when the tab opens. Shows the list of topics, and loads it again after a failure. */
  showTopicList(): void {
    this.selectedTopic = undefined;
    this.isAddFormOpen = false;
    if (this.member?.state === "failed") void this.member.load();
  }

  selectTopic(topic: Topic): void {
    this.selectedTopic = topic;
  }

  openAddForm(): void {
    this.selectedTopic = this.currentTopic;
    this.isAddFormOpen = true;
  }

  goBack(): void {
    if (this.isAddFormOpen) this.isAddFormOpen = false;
    else this.selectedTopic = undefined;
  }

  async pickPhoto(): Promise<void> {
    const draft = this.member?.draft;
    const photo = await this.#app.device.pickPhoto();
    if (draft && photo) draft.photo = photo;
  }

  cancelAddForm(): void {
    this.member?.discardDraft();
    this.isAddFormOpen = false;
  }

  readonly save = shareRunningCall(async () => {
    const { member, currentTopic } = this;
    if (member && currentTopic && (await member.saveDraftTo(currentTopic)))
      this.isAddFormOpen = false;
  });
}

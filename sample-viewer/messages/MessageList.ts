import { observeFields } from "../../src/shared/core/observeFields.ts";

interface Message {
  readonly id: number;
  readonly time: Date;
  readonly text: string;
  readonly isFailure: boolean;
}

/** What the views and the page have reported since it was last cleared, the newest first. */
export class MessageList {
  messages: readonly Message[] = [];
  #count = 0;

  constructor() {
    observeFields(this);
  }

  tell(text: string): void {
    this.#add(text, false);
  }

  fail(text: string): void {
    this.#add(text, true);
  }

  /** For whoever tells the newest one where the work goes on. */
  takeBack(): void {
    this.messages = this.messages.slice(1);
  }

  clear(): void {
    this.messages = [];
  }

  #add(text: string, isFailure: boolean): void {
    this.#count += 1;
    const message = { id: this.#count, time: new Date(), text: decodeEntities(text), isFailure };
    this.messages = [message, ...this.messages];
  }
}

/** Some senders have encoded their text for a page. It is shown as text in any case. */
function decodeEntities(text: string): string {
  const area = document.createElement("textarea");
  return text.replaceAll(/&#?\w+;/g, (entity) => {
    area.innerHTML = entity;
    return area.value;
  });
}

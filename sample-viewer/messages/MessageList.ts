import { observeFields } from "../../src/shared/core/observeFields.ts";

interface Message {
  readonly id: number;
  readonly time: Date;
  readonly text: string;
  readonly isFailure: boolean;
}

/** The messages of the page and its views, with the newest first. */
export class MessageList {
  messages: readonly Message[] = [];
  #count = 0;

  constructor() {
    observeFields(this);
  }

  showInfo(text: string): void {
    this.#add(text, false);
  }

  showError(text: string): void {
    this.#add(text, true);
  }

  /** Removes the newest message. Call this if an open window shows the same message. */
  removeNewest(): void {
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

/**
 * Decodes entities such as `&amp;`, which some messages contain. The page shows the result as text, not as
 * markup.
 */
function decodeEntities(text: string): string {
  const area = document.createElement("textarea");
  return text.replaceAll(/&#?\w+;/g, (entity) => {
    area.innerHTML = entity;
    return area.value;
  });
}

import { makeAutoObservable } from "mobx";

const MAX_SHOWN = 99;

/** The alerts that the server has sent to the user. */
export class Alerts {
  unreadCount = 0;

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true });
  }

  /** The number of unread alerts as badges show it; undefined for none. */
  get badge(): string | undefined {
    if (this.unreadCount === 0) return undefined;
    return this.unreadCount > MAX_SHOWN ? `${MAX_SHOWN}+` : String(this.unreadCount);
  }
}

import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";

/** The topics of the help site by the areas that open them at the first visit. */
const TOPICS = { home: 1, dashboard: 2, filters: 3, kman: 4, location: 5, scrollPan: 6 };

type Area = keyof typeof TOPICS;

/** Users who came before the other areas did have no note of those, and are to get their help too. */
const FIRST_AREAS: readonly Area[] = ["home", "dashboard", "filters", "kman"];

/** The help site, and when it opens by itself. */
export class Help {
  readonly #app: App;
  /** The topic that lies over the page until the user closes it. */
  topic: number | undefined;
  /** The site's own first page is not loaded before somebody wants help. */
  wasOpened = false;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get address(): string {
    const { address } = this.#app.entrance.server.help;
    return this.topic === undefined ? address : `${address}index.html?topic=${this.topic}`;
  }

  open(): void {
    this.topic = undefined;
    this.wasOpened = true;
    this.#app.pages.show("helpPage");
  }

  /** Opens the help to an area when the user comes there for the first time. */
  async visit(area: Area): Promise<void> {
    const { entrance, home, viewport } = this.#app;
    // One topic at a time: the other one waits for the next visit. Offline there is none to be had.
    if (this.topic !== undefined || viewport.isOfflineMode || home.settings.expiration) return;
    if (!entrance.server.help.isThere) return;
    const { store } = entrance;
    const areas = store.user.unexploredAreas ?? {};
    const isUnexplored = FIRST_AREAS.includes(area) ? areas[area] === true : areas[area] !== false;
    if (!isUnexplored) return;
    // Whoever embeds the client may want no help to open by itself.
    if (!Reflect.get(globalThis, "disableHelpAutoLaunch")) this.topic = TOPICS[area];
    await store.keep({ unexploredAreas: { ...areas, [area]: false } });
  }

  closeTopic(): void {
    this.topic = undefined;
  }
}

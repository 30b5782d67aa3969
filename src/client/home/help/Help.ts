import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";

/**
 * The number of each area's topic at the help site. The topic opens when the user visits the area for the
 * first time.
 */
const TOPICS = { home: 1, dashboard: 2, filters: 3, kman: 4, location: 5, scrollPan: 6 };

type HelpArea = keyof typeof TOPICS;

/**
 * The areas that the user's settings have always contained. If another area is missing there, the user hasn't
 * visited it yet.
 */
const FIRST_AREAS: readonly HelpArea[] = ["home", "dashboard", "filters", "kman"];

/** The help site, and the help topics that open automatically. */
export class Help {
  readonly #app: App;
  /** The number of the help topic that covers the page. Undefined as soon as the user has closed it. */
  topic: number | undefined;
  /** Whether the user has opened the help site. Until then, the client doesn't load it. */
  wasOpened = false;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get address(): string {
    const { address } = this.#app.entrance.server.help;
    return this.topic === undefined ? address : `${address}index.html?topic=${this.topic}`;
  }

  openSite(): void {
    this.topic = undefined;
    this.wasOpened = true;
    this.#app.pages.show("helpPage");
  }

  /** Opens the help topic of an area if the user is there for the first time. */
  async showTopicOnFirstVisit(area: HelpArea): Promise<void> {
    const { entrance, home, mainPage } = this.#app;
    // Only one topic opens at a time. The others open when the user comes back to their area. There is no
    // help offline.
    if (this.topic !== undefined || mainPage.isOfflineMode || home.settings.passwordExpiration)
      return;
    if (!entrance.server.help.isAvailable) return;
    const { userStore } = entrance;
    const areas = userStore.user.unexploredAreas ?? {};
    const isUnexplored = FIRST_AREAS.includes(area) ? areas[area] === true : areas[area] !== false;
    if (!isUnexplored) return;
    // A page in which the client is embedded can turn these topics off.
    if (!Reflect.get(globalThis, "disableHelpAutoLaunch")) this.topic = TOPICS[area];
    await userStore.update({ unexploredAreas: { ...areas, [area]: false } });
  }

  closeTopic(): void {
    this.topic = undefined;
  }
}

import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import type { Look } from "../Catalogue.ts";
import type { Entry } from "../entries/entries.ts";

export type TopList = "favorites" | "recent";

/**
 * The list on the home page or on the favourites page. The user can switch between favourites and recent
 * dashboards.
 */
export class TopDashboards {
  readonly #app: App;
  list: TopList = "favorites";
  look: Look = "grid";

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get entries(): readonly Entry[] {
    return this.#app.catalogue.userDashboards[this.list];
  }

  show(list: TopList): void {
    this.list = list;
  }

  setLook(look: Look): void {
    this.look = look;
  }

  showRecentIfNoFavorites(): void {
    const { entries, favorites } = this.#app.catalogue.userDashboards;
    if (entries.length > 0 && favorites.length === 0) this.list = "recent";
  }
}

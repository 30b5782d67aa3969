import { observeFields } from "../../../shared/core/observeFields.ts";
import type { App } from "../../app/App.ts";
import type { ViewMode } from "../Catalogue.ts";
import type { Entry } from "../entries/entries.ts";

export type ListKind = "favorites" | "recent";

/**
 * The list on the home page or on the favourites page. The user can switch between favourites and recent
 * dashboards.
 */
export class FavoritesOrRecent {
  readonly #app: App;
  kind: ListKind = "favorites";
  viewMode: ViewMode = "grid";

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get entries(): readonly Entry[] {
    return this.#app.catalogue.userDashboards[this.kind];
  }

  switchTo(kind: ListKind): void {
    this.kind = kind;
  }

  setViewMode(viewMode: ViewMode): void {
    this.viewMode = viewMode;
  }

  showRecentIfNoFavorites(): void {
    const { entries, favorites } = this.#app.catalogue.userDashboards;
    if (entries.length > 0 && favorites.length === 0) this.kind = "recent";
  }
}

import { configure } from "mobx";
import "./styles/base.css";
import "../shared/ui/design.css";
import "./styles/design.css";
import { ignoreStraySecondHalves } from "../shared/ui/secondHalves.ts";
import { createView } from "./host/createView.ts";
import { mount, unmount } from "./host/mount.tsx";
import { applyAnonymousFilter } from "./recipient-filters/anonymousFilters.ts";
import { canRemoveFilterItem } from "./recipient-filters/permissions.ts";
import { containers, dialogs, states } from "./views.ts";
import { makeMessageBox } from "./window/pageMessages.tsx";

configure({ enforceActions: "never" });
ignoreStraySecondHalves(".embedded-view");

/** What the page finds as the global `EmbeddedViews`. */
const embeddedViews = {
  states,
  containers,
  dialogs,

  createView,
  mount,
  unmount,

  /** For the page's own lists of filters. */
  applyAnonymousFilter,
  canRemoveFilterItem,
};

declare global {
  var EmbeddedViews: typeof embeddedViews;
}

globalThis.EmbeddedViews = embeddedViews;
globalThis.MessageBox = makeMessageBox();
// A module runs after the page's own scripts, which may be waiting.
dispatchEvent(new Event("embeddedviewsready"));

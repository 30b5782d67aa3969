import { configure } from "mobx";
import "./styles/base.css";
import "../shared/ui/design.css";
import "./styles/design.css";
import { ignoreStrayKeys } from "../shared/ui/input/keys.ts";
import { endSwipes } from "../shared/ui/input/swipes.ts";
import { ignoreStrayTaps } from "../shared/ui/input/taps.ts";
import { createView } from "./host/createView.ts";
import { mount, unmount } from "./host/mount.tsx";
import { applyAnonymousFilter } from "./recipient-filters/anonymousFilters.ts";
import { canRemoveFilterItem } from "./recipient-filters/permissions.ts";
import { containers, dialogs, states } from "./views.ts";
import { makeMessageBox } from "./window/pageMessages.tsx";

configure({ enforceActions: "never" });
// The widgets on a dashboard's grid are the page's own, and so is all that is tapped and pressed there.
const ours = ".embedded-view:not(.holds-page-widgets)";
ignoreStrayTaps(ours);
ignoreStrayKeys(ours);
endSwipes(ours);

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

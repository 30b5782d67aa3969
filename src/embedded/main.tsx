import { configure } from "mobx";
import "./styles/base.css";
import "../shared/ui/design.css";
import "./styles/design.css";
import { ignoreStrayKeys } from "../shared/ui/input/keys.ts";
import { endInvisibleSwipes } from "../shared/ui/input/swipes.ts";
import { ignoreStrayTaps } from "../shared/ui/input/taps.ts";
import { createView } from "./host/createView.ts";
import { mount, unmount } from "./host/mount.tsx";
import { applyAnonymousFilter } from "./recipient-filters/anonymousFilters.ts";
import { canRemoveFilterItem } from "./recipient-filters/permissions.ts";
import { containers, dialogs, states } from "./views.ts";
import { createPageMessages } from "./window/pageMessages.tsx";

configure({ enforceActions: "never" });
// Widgets in a dashboard grid belong to the host page, which handles taps and keys there itself.
const viewSelector = ".embedded-view:not(.holds-page-widgets)";
ignoreStrayTaps(viewSelector);
ignoreStrayKeys(viewSelector);
endInvisibleSwipes(viewSelector);

/** The host page finds this object as the global `EmbeddedViews`. */
const embeddedViews = {
  states,
  containers,
  dialogs,

  createView,
  mount,
  unmount,

  /** The host page calls these two functions for the lists of filters that it draws itself. */
  applyAnonymousFilter,
  canRemoveFilterItem,
};

declare global {
  var EmbeddedViews: typeof embeddedViews;
}

globalThis.EmbeddedViews = embeddedViews;
globalThis.MessageBox = createPageMessages();
// The page's own scripts run before this module, and may be waiting for this event.
dispatchEvent(new Event("embeddedviewsready"));

import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { EmbeddedView } from "../EmbeddedView.tsx";
import type { Viewer } from "../Viewer.ts";
import { QuickActionContext } from "./QuickActionContext.ts";

/** The picker for quick actions, and the keyboard shortcut that opens it. */
export const QuickActionsView = observer(function QuickActionsView({ viewer }: { viewer: Viewer }) {
  const { quickActions, hostApi } = viewer;
  const [app] = useState(() => new QuickActionContext(viewer));
  useEffect(() => {
    const openByKey = (event: KeyboardEvent) => {
      if (event.key.toLowerCase() !== "k" || !(event.ctrlKey || event.metaKey)) return;
      event.preventDefault();
      if (!viewer.windows.top && !quickActions.isOpen) quickActions.open();
    };
    addEventListener("keydown", openByKey);
    return () => removeEventListener("keydown", openByKey);
  }, [viewer, quickActions]);
  const { createView, states, containers } = EmbeddedViews;
  const properties = {
    app,
    dialogClosed: !quickActions.isOpen,
    onClose: quickActions.close,
    dispatchedAction: quickActions.dispatchedAction,
  };
  const picker = createView(containers.QuickActionPicker, { hostApi });
  return (
    <EmbeddedView view={createView(states.QuickActionState, properties, picker)} viewer={viewer} />
  );
});

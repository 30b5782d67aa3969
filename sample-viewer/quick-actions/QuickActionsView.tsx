import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import { EmbeddedView } from "../EmbeddedView.tsx";
import type { Viewer } from "../Viewer.ts";
import { describePage } from "./QuickActionLine.ts";

/** The picker, and the key that opens it. */
export const QuickActionsView = observer(function QuickActionsView({ viewer }: { viewer: Viewer }) {
  const { quickActions, hostApi } = viewer;
  useEffect(() => {
    const openByKey = (event: KeyboardEvent) => {
      if (event.key.toLowerCase() !== "k" || !(event.ctrlKey || event.metaKey)) return;
      event.preventDefault();
      if (!viewer.windows.top && !quickActions.isOpen) quickActions.open();
    };
    addEventListener("keydown", openByKey);
    return () => removeEventListener("keydown", openByKey);
  }, [viewer, quickActions]);
  const properties = {
    hostApi,
    getPage: () => describePage(viewer),
    dialogClosed: !quickActions.isOpen,
    onClose: quickActions.close,
    dispatchedAction: quickActions.dispatchedAction,
  };
  return (
    <EmbeddedView name="containers.QuickActionPicker" properties={properties} viewer={viewer} />
  );
});

import { useState } from "react";
import type { HostDialogProps } from "../HostDialogProps.ts";
import { PlainWindow } from "../PlainWindow.tsx";
import { CollectionChoice } from "./CollectionChoice.tsx";
import type { FilterItem } from "./FilterItem.ts";

/** Lets the user select the collections to merge. All must have the same dimension. */
export function MergeChoiceDialog({ window, viewer }: HostDialogProps) {
  const [collections, setCollections] = useState<readonly FilterItem[]>([]);
  const [first] = collections;
  const merge = () => {
    if (!first) return;
    const { keyId, dimId = -1 } = first;
    const { createView, states, dialogs } = EmbeddedViews;
    const properties = { collections, dashboardId: viewer.dashboard?.id ?? "" };
    viewer.windows
      .createWindow((hostContainer) =>
        createView(
          states.MergeCollectionState,
          { keyId, dimId, collections },
          createView(dialogs.MergeCollectionsView, { ...properties, hostContainer }),
        ),
      )
      .showBy(window.getEl(), "c-c?");
  };
  return (
    <PlainWindow
      title="Collections to Merge"
      window={window}
      draft={collections}
      applyText="Merge …"
      isDisabled={collections.length < 2}
      staysOpen
      onApply={merge}
    >
      <CollectionChoice
        server={viewer.server}
        selected={collections}
        onChange={setCollections}
        isSelectable={({ keyId, dimId }) =>
          !first || (keyId === first.keyId && dimId === first.dimId)
        }
      />
    </PlainWindow>
  );
}

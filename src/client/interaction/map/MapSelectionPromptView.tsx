import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import { format } from "../../../shared/text/texts.ts";
import { Button } from "../../../shared/ui/Button.tsx";
import { AllPills } from "../../../shared/ui/choices/Pills.tsx";
import type { Target } from "../../../shared/ui/floating/usePositionBeside.ts";
import { getVisibleArea } from "../../../shared/ui/floating/visibleArea.ts";
import { PanelButtons, PanelContent } from "../../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../../shared/ui/panel/PanelView.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { MapAnchor } from "../../widgets/MapSelection.ts";
import type { MapSelectionPrompt, MapSelectionRow } from "./MapSelectionPrompt.ts";
import "./map-selection-prompt.css";

/** With less height, the user would have to scroll to see even a single row. */
const MIN_HEIGHT = "16rem";

/**
 * The card about the selected area of a map. It opens there, and isn't higher than the map, so that the page
 * around the map stays visible.
 */
export const MapSelectionPromptView = observer(function MapSelectionPromptView({
  prompt,
}: {
  prompt: MapSelectionPrompt;
}) {
  const { anchor, keepAreaSelected, panel, rows } = prompt;
  const texts = useTexts();
  useEffect(keepAreaSelected, [keepAreaSelected]);
  return (
    <PanelView
      panel={panel}
      label={texts.GEO_AREA}
      target={getRestOfWindow(anchor)}
      alignment="tl-tl"
      className="filters-dialog dialog geo-selection"
    >
      {() => (
        <div
          className="geo-selection-page"
          style={{ maxBlockSize: `max(${anchor.mapHeight}px, ${MIN_HEIGHT})` }}
        >
          <PanelContent>
            {rows.length === 0 && <p className="geo-selection-empty">{texts.NO_FILTERS_APPLIED}</p>}
            {rows.map((row, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: rows never move, and names can repeat.
              <Row key={index} row={row} prompt={prompt} />
            ))}
          </PanelContent>
          <PanelButtons>
            <Button data-item-id="cancelBtn" onPress={panel.cancelPage}>
              {texts.IDS_BTN_CANCEL_L}
            </Button>
          </PanelButtons>
        </div>
      )}
    </PanelView>
  );
});

/**
 * Returns the part of the window to the right of the anchor and below it. The card opens in the top left
 * corner of this part, or as near as possible.
 */
function getRestOfWindow({ x, y }: MapAnchor): Target {
  const { width, height } = getVisibleArea();
  return { x, y, width: Math.max(width - x, 0), height: Math.max(height - y, 0) };
}

const Row = observer(function Row({
  row,
  prompt,
}: {
  row: MapSelectionRow;
  prompt: MapSelectionPrompt;
}) {
  const texts = useTexts();
  const { collection, collectionName, isDrillable, members = [], name } = row;
  const { memberCount = members.length } = row;
  const names = members.map((member) => member.name ?? "");
  const isEmpty = names.length === 0;
  return (
    <section className="geo-selection-row">
      <h3 className="geo-selection-name">{name}</h3>
      <span className="geo-selection-count">{format(texts.COUNT_IN_AREA, memberCount)}</span>
      {isEmpty ? (
        <span>{collection ? collectionName : texts.NO_MEMBERS_IN_AREA}</span>
      ) : (
        <AllPills names={names} />
      )}
      {(!isEmpty || collection) && (
        <div className="geo-selection-buttons">
          <Button
            className="filter-selection-btn"
            onPress={() => void prompt.filterOrDrill("filter", row)}
          >
            {texts.FILTER_BY_AREA}
          </Button>
          {isDrillable && (
            <Button
              className="drill-selection-btn"
              onPress={() => void prompt.filterOrDrill("drill", row)}
            >
              {texts.DRILL_INTO_AREA}
            </Button>
          )}
        </div>
      )}
    </section>
  );
});

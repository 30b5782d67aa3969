import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { FilterRow } from "../../../shared/ui/choices/FilterRow.tsx";
import { Pills } from "../../../shared/ui/choices/Pills.tsx";
import { classNames } from "../../../shared/ui/classNames.ts";
import { ToggleSwitch } from "../../../shared/ui/fields/ToggleSwitch.tsx";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { ListRow } from "../../../shared/ui/lists/ListRow.tsx";
import {
  ApplyCancelBar,
  PanelButtons,
  PanelContent,
} from "../../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../../shared/ui/panel/PanelView.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { Emphasised } from "../../filters/Emphasised.tsx";
import type { Anchor } from "../../widgets/WidgetHost.ts";
import type { HeaderCard } from "./HeaderCard.ts";
import { addsDifference } from "./switches.ts";
import "./header-card.css";

type Props = { card: HeaderCard };

/** The card that opens below the header of a grid when the user taps this header. */
export const HeaderCardView = observer(function HeaderCardView({ card }: Props) {
  const { anchor, dateFilters, panel, sortGrid, sortItem, title } = card;
  useEffect(() => markAsExpanded(anchor), [anchor]);
  return (
    <PanelView
      panel={panel}
      label={title}
      target={anchor}
      alignment="tl-bl"
      className="grid-options-dialog"
    >
      {() => (
        <>
          <SimpleHeader title={title} />
          {dateFilters.length > 0 && <DateFilters card={card} />}
          <PanelContent className="grid-options-list">
            {sortItem && (
              <ListRow
                className={classNames("grid-option-sort", sortItem.customCls)}
                data-item-id="sort"
                text={sortItem.text}
                onPress={sortGrid}
              />
            )}
            <HeaderSwitches card={card} />
          </PanelContent>
          <BottomBar card={card} />
        </>
      )}
    </PanelView>
  );
});

/** Marks the header as expanded for screen readers until the returned function is called. */
function markAsExpanded(anchor: Anchor): (() => void) | undefined {
  if (!(anchor instanceof Element)) return undefined;
  anchor.ariaExpanded = "true";
  return () => {
    anchor.ariaExpanded = null;
  };
}

const DateFilters = observer(function DateFilters({ card }: Props) {
  const { canChangeDateFilters, dateFilters, openDateFilters } = card;
  return (
    <div className="multi-comp-date-filters" data-item-id="dateFilterPillContainer">
      {dateFilters.map(({ name, pills, count, isExcluded }, index) => (
        <FilterRow
          // biome-ignore lint/suspicious/noArrayIndexKey: two filters can have the same name.
          key={index}
          name={<Emphasised text={name} />}
          onPress={canChangeDateFilters ? openDateFilters : undefined}
        >
          <Pills names={pills} count={count} isExcluded={isExcluded} />
        </FilterRow>
      ))}
    </div>
  );
});

const HeaderSwitches = observer(function HeaderSwitches({ card }: Props) {
  const { items, activeItems } = card.switches;
  return items.map((item, index) => (
    <ToggleSwitch
      // biome-ignore lint/suspicious/noArrayIndexKey: switches never move, and texts can repeat.
      key={index}
      className={classNames(
        "grid-option",
        item.groupingId !== undefined &&
          (addsDifference(item) ? "grid-option-subitem" : "grid-option-groupitem"),
      )}
      itemId={item.name}
      label={item.displayName ?? ""}
      checked={activeItems.has(item)}
      onChange={() => card.toggleSwitch(item)}
    />
  ));
});

const BottomBar = observer(function BottomBar({ card }: Props) {
  const { canChangeDateFilters, dateFilters, isChanged, openDateFilters } = card;
  const texts = useTexts();
  const filters = canChangeDateFilters && (
    <Button className="addFilterBtn" data-item-id="addFilterBtn" onPress={openDateFilters}>
      {dateFilters.length > 0 ? texts.EDIT_FILTERS : texts.ADD_FILTER}
    </Button>
  );
  if (isChanged) return <ApplyCancelBar>{filters}</ApplyCancelBar>;
  return filters && <PanelButtons>{filters}</PanelButtons>;
});

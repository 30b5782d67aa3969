import { observer } from "mobx-react-lite";
import { useState } from "react";
import { format } from "../../../shared/text/texts.ts";
import { Button } from "../../../shared/ui/Button.tsx";
import { Choice, Choices } from "../../../shared/ui/choices/Choices.tsx";
import { FloatingLayer } from "../../../shared/ui/floating/FloatingLayer.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { LocationList } from "./LocationList.ts";

export const SortButton = observer(function SortButton({ list }: { list: LocationList }) {
  const { sortFields, sorting } = list;
  const { field, isDescending } = sorting;
  const texts = useTexts();
  const [target, setTarget] = useState<Element>();
  const distance = texts.LOCATION_DISTANCE_SELECT_TEXT.trim();
  const sortedText = isDescending ? texts.SORTED_DESCENDING : texts.SORTED_ASCENDING;
  const directions = [
    { text: texts.SORT_ASCENDING, isDown: false },
    { text: texts.SORT_DESCENDING, isDown: true },
  ];
  return (
    <>
      <div className="location-options-sort">
        <span className="select-label">{texts.IDS_BTN_SORT}</span>
        <Button
          data-item-id="sortButton"
          aria-expanded={target !== undefined}
          onPress={({ currentTarget }) => setTarget(currentTarget)}
        >
          {format(sortedText, field ?? distance)}
        </Button>
      </div>
      {target && (
        <FloatingLayer
          label={texts.IDS_BTN_SORT}
          target={target}
          itemId="sortContainer"
          onClose={() => setTarget(undefined)}
        >
          <Choices label={texts.IDS_BTN_SORT}>
            {[undefined, ...sortFields.filter((name) => name !== distance)].map((name) => (
              <Choice
                key={name ?? ""}
                isSingle
                text={name ?? distance}
                checked={name === field}
                onChoose={() => list.setSorting({ field: name, isDescending })}
              />
            ))}
          </Choices>
          <Choices label={texts.IDS_BTN_SORT} className="location-sort-directions">
            {directions.map(({ text, isDown }) => (
              <Choice
                key={text}
                isSingle
                text={text}
                checked={isDown === isDescending}
                onChoose={() => list.setSorting({ field, isDescending: isDown })}
              />
            ))}
          </Choices>
        </FloatingLayer>
      )}
    </>
  );
});

import { observer } from "mobx-react-lite";
import { FilterRow } from "../../ui/choices/FilterRow.tsx";
import { EmptyState } from "../../ui/lists/EmptyState.tsx";
import { useTexts } from "../../ui/TextsContext.tsx";
import type { SavedSets } from "./SavedSets.ts";

export const SavedSetList = observer(function SavedSetList({ saved }: { saved: SavedSets }) {
  const texts = useTexts();
  if (saved.list.length === 0) {
    return <EmptyState icon="filterg.svg" text={texts.NO_SAVED_FILTER_SETS} />;
  }
  return saved.list.map(({ name }) => <FilterRow key={name} name={name} />);
});

import { observer } from "mobx-react-lite";
import { Segments } from "../../../shared/ui/fields/Segments.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { FavoritesOrRecent } from "./FavoritesOrRecent.ts";

export const FavoritesOrRecentSwitch = observer(function FavoritesOrRecentSwitch(props: {
  list: FavoritesOrRecent;
}) {
  const { list } = props;
  const texts = useTexts();
  return (
    <Segments
      label={texts.DASHBOARDS}
      segments={[
        { value: "toggleFavorites", text: texts.FAVORITES },
        { value: "toggleRecent", text: texts.RECENT },
      ]}
      value={list.kind === "favorites" ? "toggleFavorites" : "toggleRecent"}
      onChange={(id) => list.switchTo(id === "toggleFavorites" ? "favorites" : "recent")}
    />
  );
});

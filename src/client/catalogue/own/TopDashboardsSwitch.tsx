import { observer } from "mobx-react-lite";
import { Segments } from "../../../shared/ui/fields/Segments.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { TopDashboards } from "./TopDashboards.ts";

export const TopDashboardsSwitch = observer(function TopDashboardsSwitch(props: {
  top: TopDashboards;
}) {
  const { top } = props;
  const texts = useTexts();
  return (
    <Segments
      label={texts.DASHBOARDS}
      segments={[
        { value: "toggleFavorites", text: texts.FAVORITES },
        { value: "toggleRecent", text: texts.RECENT },
      ]}
      value={top.list === "favorites" ? "toggleFavorites" : "toggleRecent"}
      onChange={(id) => top.show(id === "toggleFavorites" ? "favorites" : "recent")}
    />
  );
});

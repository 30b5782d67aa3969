import { observer } from "mobx-react-lite";
import { BackButton } from "../../../shared/ui/headers/BackButton.tsx";
import { useCloseRequest } from "../../../shared/ui/useCloseRequest.ts";
import { GridContentView } from "../../grid-widgets/GridContentView.tsx";
import type { Spawning } from "./Spawning.ts";
import "../../../shared/ui/headers/standard-header.css";
import "./spawned-page.css";

type Props = { spawning: Spawning };

/** The page with the members behind a figure, or in an area of a chart. */
export const SpawnedPage = observer(function SpawnedPage({ spawning: { spawned } }: Props) {
  return (
    spawned && (
      <div className="spawn-grid paper" data-item-id="gridContainer">
        <GridContentView widget={spawned.widget} host={spawned.host} />
      </div>
    )
  );
});

export const SpawnedBar = observer(function SpawnedBar({ spawning }: Props) {
  const { close, spawned } = spawning;
  useCloseRequest(close);
  return (
    <header className="standard-header page-bar" data-item-id="interactionToolbar">
      <BackButton itemId="interactionBackBtn" onPress={close} />
      <h1 className="header-title" data-item-id="spawnWidgetTitle">
        {spawned?.widget.title}
        {spawned?.subtitle && (
          <small className="header-title-detail" data-item-id="spawnWidgetSubHeader">
            {spawned.subtitle}
          </small>
        )}
      </h1>
    </header>
  );
});

import { observer } from "mobx-react-lite";
import { BackButton } from "../../../shared/ui/headers/BackButton.tsx";
import { useCloseRequest } from "../../../shared/ui/useCloseRequest.ts";
import { GridContentView } from "../../grid-widgets/GridContentView.tsx";
import type { MemberGrid } from "./MemberGrid.ts";
import "../../../shared/ui/headers/standard-header.css";
import "./member-grid-page.css";

type Props = { memberGrid: MemberGrid };

/** The page with a grid of members: those that a figure counts, or those in an area of a chart. */
export const MemberGridPage = observer(function MemberGridPage({ memberGrid: { content } }: Props) {
  return (
    content && (
      <div className="spawn-grid paper" data-item-id="gridContainer">
        <GridContentView widget={content.widget} host={content.host} />
      </div>
    )
  );
});

export const MemberGridToolbar = observer(function MemberGridToolbar({ memberGrid }: Props) {
  const { close, content } = memberGrid;
  useCloseRequest(close);
  return (
    <header className="standard-header page-bar" data-item-id="interactionToolbar">
      <BackButton itemId="interactionBackBtn" onPress={close} />
      <h1 className="header-title" data-item-id="spawnWidgetTitle">
        {content?.widget.title}
        {content?.subtitle && (
          <small className="header-title-detail" data-item-id="spawnWidgetSubHeader">
            {content.subtitle}
          </small>
        )}
      </h1>
    </header>
  );
});

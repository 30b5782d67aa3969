import { observer } from "mobx-react-lite";
import { SandboxedPage } from "../panes/SandboxedPage.tsx";
import type { WidgetContentProps } from "../widgetViews.ts";
import { CustomView } from "./CustomView.ts";

export const CustomViewPane = observer(function CustomViewPane(props: WidgetContentProps) {
  const { widget, host } = props;
  const { reportPageError, markup, notice } = host.contentOf(widget, CustomView);
  if (notice?.isFromServer)
    return <div className="widget-message plain-iframe-error-message">{notice.text}</div>;
  if (notice) {
    return (
      <div className="widget-message widgetMessagePanel">
        <h2>{notice.text}</h2>
      </div>
    );
  }
  if (markup === undefined) return null;
  return (
    <SandboxedPage
      title={widget.title || host.texts.CUSTOM_VIEW}
      markup={markup}
      className="custom-visualization-render-panel"
      itemId="customVisualizationRender"
      isPanModeOn={host.isPanModeOn}
      blocksScrolling={host.blocksInnerScrolling}
      onMessage={reportPageError}
    />
  );
});

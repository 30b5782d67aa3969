import { observer } from "mobx-react-lite";
import { classNames } from "../../../shared/ui/classNames.ts";
import { type CardViews, InteractionView } from "../../interaction/InteractionView.tsx";
import { LayoutView } from "../../layouts/LayoutView.tsx";
import { RibbonView } from "../../widget-dialogs/ribbon/RibbonView.tsx";
import { ErrorBoundary } from "../../widgets/frame/ErrorBoundary.tsx";
import type { WidgetViews } from "../../widgets/widgetViews.ts";
import type { Dashboard } from "../Dashboard.ts";
import type { Dashboards } from "../Dashboards.ts";
import { LayoutEditorView } from "../editor/LayoutEditorView.tsx";
import { pageBackgroundStyleOf } from "./pageBackground.ts";
import "./dashboard-page.css";

type Views = {
  /** The views of the cards that open over the widgets. */
  cardViews: CardViews;
  widgetViews: WidgetViews;
};

type Props = Views & { dashboards: Dashboards };

export const DashboardPage = observer(function DashboardPage(props: Props) {
  const { dashboards, ...views } = props;
  const dashboard = dashboards.current;
  if (!dashboard) return null;
  return (
    <ErrorBoundary data={[dashboard]} text={dashboard.texts.UNEXPECTED_UNKNOWN_ERROR}>
      <Content dashboard={dashboard} {...views} />
    </ErrorBoundary>
  );
});

type ContentProps = Views & { dashboard: Dashboard };

const Content = observer(function Content(props: ContentProps) {
  const { cardViews, dashboard, widgetViews } = props;
  const { description, editor, interaction, layout } = dashboard;
  if (editor.state === "layout") {
    const style = pageBackgroundStyleOf({ ...description, layout: editor.draft.storedLayout });
    return (
      <div className="dashboard-layout" style={style}>
        <LayoutEditorView editor={editor} />
        <InteractionView interaction={interaction} views={cardViews} />
      </div>
    );
  }
  const { header } = description.layout ?? {};
  const title = typeof header === "string" ? header.trim() : "";
  return (
    <div
      className={classNames("dashboard-layout", interaction.ribbon.isVisible && "explorer-layout")}
      style={pageBackgroundStyleOf(description)}
    >
      {title && (
        <h2 className="wizard-title" data-item-id="dashboardTitle">
          {title}
        </h2>
      )}
      <LayoutView layout={layout} host={dashboard} views={widgetViews} />
      {interaction.ribbon.isVisible && <RibbonView ribbon={interaction.ribbon} />}
      <InteractionView interaction={interaction} views={cardViews} />
    </div>
  );
});

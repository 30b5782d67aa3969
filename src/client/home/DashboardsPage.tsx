import { observer } from "mobx-react-lite";
import { PageStack, StackedPage } from "../../shared/ui/PageStack.tsx";
import type { App } from "../app/App.ts";
import { DashboardList } from "../catalogue/DashboardList.tsx";
import { ViewModeSwitch } from "../catalogue/entries/ViewModeSwitch.tsx";
import { PathTitle } from "../catalogue/PathTitle.tsx";
import { SearchBox } from "../catalogue/SearchBox.tsx";
import { LayoutWizardPage } from "../dashboard/editor/LayoutWizardPage.tsx";
import { DashboardPage } from "../dashboard/page/DashboardPage.tsx";
import { listToolbarItems } from "../dashboard/toolbar/listToolbarItems.ts";
import { Toolbar } from "../dashboard/toolbar/Toolbar.tsx";
import { ComparedDates } from "../interaction/dates/ComparedDates.tsx";
import type { CardViews } from "../interaction/InteractionView.tsx";
import { renderInteractionToolbar } from "../interaction/renderInteractionToolbar.tsx";
import { MemberGridPage } from "../interaction/spawn/MemberGridPage.tsx";
import { PanButton } from "../layouts/PanButton.tsx";
import { Page } from "../shell/Page.tsx";
import type { WidgetViews } from "../widgets/widgetViews.ts";

type Props = { app: App; cardViews: CardViews; widgetViews: WidgetViews };

/** Shows the folders of the catalogue, or the open dashboard. */
export const DashboardsPage = observer(function DashboardsPage(props: Props) {
  const { app, cardViews, widgetViews } = props;
  const { catalogue, dashboards, pages } = app;
  const isList = pages.shown !== "dashboardView";
  const dashboard = isList ? undefined : dashboards.current;
  const panButton = dashboard && <PanButton panMode={dashboard.layout.panMode} host={dashboard} />;
  const title = dashboard?.title ?? catalogue.title;
  const isEditing = dashboard !== undefined && dashboard.editor.state !== "view";
  const wizard = dashboard?.editor.wizard;
  const page = dashboard?.interaction.visiblePage ?? (isList ? "dashboardList" : "dashboardView");
  return (
    <Page
      app={app}
      tab="dashboardsTab"
      itemId="dashboardToolbar"
      backId="dashboardBackBtn"
      title={title}
      subject={dashboard}
      toolbar={dashboard && renderInteractionToolbar(dashboard.interaction, panButton)}
      titleElement={
        isEditing ? undefined : (
          <PathTitle catalogue={catalogue} title={title} detail={dashboard?.subtitle} />
        )
      }
      actions={
        dashboard && (
          <>
            {panButton}
            <Toolbar label={app.texts.DASHBOARD} items={listToolbarItems(app, dashboard)} />
          </>
        )
      }
      tools={isList && <ListTools app={app} />}
    >
      <PageStack shownPage={wizard ? "wizardContainerId" : page}>
        <StackedPage name="dashboardList" className="page">
          <DashboardList app={app} />
        </StackedPage>
        <StackedPage name="wizardContainerId" className="page">
          {dashboard && wizard && <LayoutWizardPage wizard={wizard} widgets={dashboard.widgets} />}
        </StackedPage>
        <StackedPage name="dashboardView" subject={isEditing ? dashboard.editor.state : dashboard}>
          <DashboardPage dashboards={dashboards} cardViews={cardViews} widgetViews={widgetViews} />
        </StackedPage>
        {/* These pages also cover a widget that is enlarged to the whole page. */}
        <StackedPage name="selectedDateRanges" className="page">
          {dashboard && (
            <ComparedDates dates={dashboard.interaction.selectedDates} frameHost={dashboard} />
          )}
        </StackedPage>
        <StackedPage name="spawnedWidgetView" className="page">
          {dashboard && <MemberGridPage memberGrid={dashboard.interaction.memberGrid} />}
        </StackedPage>
      </PageStack>
    </Page>
  );
});

const ListTools = observer(function ListTools({ app }: { app: App }) {
  const { searchField, openSearchField, leaveSearchOrFolder, viewMode, setViewMode } =
    app.catalogue;
  return (
    <>
      <SearchBox field={searchField} onOpen={openSearchField} onClear={leaveSearchOrFolder} />
      <ViewModeSwitch
        gridId="gridDashboard"
        listId="listDashboard"
        viewMode={viewMode}
        onChange={setViewMode}
      />
    </>
  );
});

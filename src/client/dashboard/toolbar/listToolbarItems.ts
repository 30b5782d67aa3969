import type { App } from "../../app/App.ts";
import type { Dashboard } from "../Dashboard.ts";
import { NEW_DASHBOARD_ID } from "../DashboardReference.ts";
import { createEditToolbarItem, listEditorToolbarItems } from "../editor/editorToolbarItems.ts";
import { Sharing } from "../sharing/Sharing.ts";

/** A button in the toolbar of a page. On a narrow screen, it may be in a menu. */
export interface ToolbarItem {
  readonly itemId: string;
  /** The text on the button. For a button with an icon, this is its name for screen readers. */
  readonly text: string;
  readonly icon?: string;
  readonly iconClassName?: string;
  readonly className?: string | undefined;
  /** Only for buttons that turn something on and off. */
  readonly isOn?: boolean;
  readonly isDisabled?: boolean;
  /** Whether this is the most important button. It stays visible on narrow screens. */
  readonly isMain?: boolean;
  readonly onPress: () => void;
}

/** Returns the buttons for the current state of the open dashboard, from left to right. */
export function listToolbarItems(app: App, dashboard: Dashboard): readonly ToolbarItem[] {
  const { state } = dashboard.editor;
  if (state === "layout") return listEditorToolbarItems(app, dashboard);
  const items =
    state === "preview"
      ? [
          filterItem(app, dashboard),
          knowledgeItem(app, dashboard),
          comparedDatesItem(app, dashboard),
          ...listEditorToolbarItems(app, dashboard),
        ]
      : [
          filterItem(app, dashboard),
          knowledgeItem(app, dashboard),
          saveAsItem(app, dashboard),
          createEditToolbarItem(app, dashboard),
          favoriteItem(app, dashboard),
          shareItem(app, dashboard),
          comparedDatesItem(app, dashboard),
        ];
  return items.filter((item) => item !== undefined);
}

function filterItem({ texts }: App, { interaction, selectedLocations }: Dashboard): ToolbarItem {
  return {
    itemId: "filterButton",
    icon: "filterg.svg",
    className: selectedLocations.length > 0 ? "locations-applied" : undefined,
    text: texts.IDS_CONTEXT_FILTER,
    onPress: () => interaction.openFilterPanel(),
  };
}

/** Returns the button that opens the panel to save the dashboard, at the server or on the device. */
function saveAsItem({ catalogue, texts }: App, dashboard: Dashboard) {
  if (dashboard.isOffline) return undefined;
  return {
    itemId: "layoutSaveOfflineBtnId",
    icon: "saveg.svg",
    text: texts.SAVE_OFFLINE,
    onPress: () => catalogue.openSaveAsPanel(dashboard),
  };
}

function knowledgeItem({ texts }: App, { interaction }: Dashboard): ToolbarItem | undefined {
  if (interaction.knowledge.allowedTabs.length === 0) return undefined;
  return {
    itemId: "knowledgeManagerButton",
    icon: "kmang.svg",
    text: texts.IDS_ADM_FEATURE_KNOWLEDGE_MANAGER,
    onPress: () => void interaction.openKnowledgePanel(),
  };
}

/** Returns the button for favourites. Its star only changes when the server has stored the change. */
function favoriteItem(app: App, { description, isOffline }: Dashboard): ToolbarItem | undefined {
  const { catalogue, texts } = app;
  const { userDashboards } = catalogue;
  const { favorite: wasFavorite, id } = description;
  if (isOffline || id === undefined || id === NEW_DASHBOARD_ID) return undefined;
  const isFavorite = userDashboards.isFavorite(id, wasFavorite);
  return {
    itemId: "favoriteButton",
    icon: "favb.svg",
    text: texts.MARK_FAVORITE,
    iconClassName: isFavorite ? "orvane-unfavorite-icon" : "orvane-favorites-icon",
    isOn: isFavorite,
    onPress: () => void userDashboards.toggleFavorite(id, wasFavorite),
  };
}

function shareItem(app: App, dashboard: Dashboard): ToolbarItem | undefined {
  const { screenshots, share } = app.device;
  // Servers without this feature can't create links. The user can then only share a screenshot or the
  // dashboard's name, if the device supports that.
  const hasLinks = dashboard.features.hasFeature("canShareDashboardAsFile");
  if (dashboard.isOffline || !(hasLinks || share || screenshots)) return undefined;
  return {
    itemId: "shareButton",
    icon: "shareg.svg",
    text: app.texts.SHARE,
    onPress: () => dashboard.interaction.show(new Sharing(app, dashboard)),
  };
}

function comparedDatesItem({ texts }: App, { interaction }: Dashboard): ToolbarItem | undefined {
  const { selectedDates } = interaction;
  if (selectedDates.comparedWidgets.length === 0) return undefined;
  return {
    itemId: "compareDateRangesButton",
    icon: "comparedates.svg",
    text: texts.COMPARE_DATE_RANGES,
    onPress: selectedDates.openComparison,
  };
}

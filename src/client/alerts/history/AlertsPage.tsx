import { observer } from "mobx-react-lite";
import { SelectionBar } from "../../../shared/ui/headers/SelectionBar.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import type { App } from "../../app/App.ts";
import { Toolbar } from "../../dashboard/toolbar/Toolbar.tsx";
import { MenuButton } from "../../shell/menu/MenuButton.tsx";
import { Page } from "../../shell/Page.tsx";
import { useIsNarrowScreen } from "../../shell/useIsNarrowScreen.ts";
import { DetailsPanel } from "./DetailsPanel.tsx";
import { NotificationList } from "./NotificationList.tsx";

export const AlertsPage = observer(function AlertsPage({ app }: { app: App }) {
  const { alerts, texts } = app;
  const {
    closeAlertDetails,
    details,
    markAllVisible,
    selectedNotifications,
    visibleNotifications,
  } = alerts.history;
  return (
    <Page
      app={app}
      tab="alertHistoryCard"
      itemId="notificationsToolbar"
      backId="alertsBackBtn"
      title={texts.NOTIFICATIONS}
      toolbar={selectedNotifications.length > 0 && <SelectionToolbar app={app} />}
      tools={selectedNotifications.length > 0 && <SelectionActions app={app} />}
      actions={
        <Toolbar
          label={texts.NOTIFICATIONS}
          items={[
            {
              itemId: "markAllNotificationsReadBtn",
              className: "mark-all-read-button",
              icon: "read.svg",
              text: texts.MARK_ALL_AS_READ,
              isDisabled: visibleNotifications.length === 0,
              onPress: () => void markAllVisible(true),
            },
            {
              itemId: "markAllNotificationsUnreadBtn",
              className: "mark-all-unread-button",
              icon: "unread.svg",
              text: texts.MARK_ALL_AS_UNREAD,
              isDisabled: visibleNotifications.length === 0,
              onPress: () => void markAllVisible(false),
            },
          ]}
        />
      }
    >
      <NotificationList alerts={alerts} />
      {details && <DetailsPanel job={details} onClose={closeAlertDetails} />}
    </Page>
  );
});

/** On a phone, the actions are at the bottom of the page, where there is space for their names. */
const SelectionToolbar = observer(function SelectionToolbar({ app }: { app: App }) {
  const { clearSelection, selectedNotifications } = app.alerts.history;
  const isNarrow = useIsNarrowScreen();
  return (
    <SelectionBar
      className="page-bar"
      itemId="notificationSelectModeToolbar"
      title={app.texts.NOTIFICATIONS}
      isTitleHidden
      start={<MenuButton app={app} />}
      backId="notificationSelectModeBackBtn"
      onBack={clearSelection}
      countId="selectedNotificationsCountLbl"
      count={String(selectedNotifications.length)}
    >
      {!isNarrow && <SelectionActions app={app} />}
    </SelectionBar>
  );
});

const SelectionActions = observer(function SelectionActions({ app }: { app: App }) {
  const { alerts, texts } = app;
  const { markSelected, selectedNotifications, showAlertDetails, unsubscribeFromSelected } =
    alerts.history;
  return (
    <>
      {selectedNotifications.some(({ isRead }) => !isRead) && (
        <IconButton
          isLabelVisible
          data-item-id="markNotificationReadBtn"
          className="mark-as-read-button"
          src="read.svg"
          label={texts.MARK_AS_READ}
          onPress={() => void markSelected(true)}
        />
      )}
      {selectedNotifications.some(({ isRead }) => isRead) && (
        <IconButton
          isLabelVisible
          data-item-id="markNotificationUnreadBtn"
          className="mark-as-unread-button"
          src="unread.svg"
          label={texts.MARK_AS_UNREAD}
          onPress={() => void markSelected(false)}
        />
      )}
      {selectedNotifications.length === 1 && (
        <IconButton
          isLabelVisible
          data-item-id="notificationDetailsBtn"
          className="alert-details-button"
          src="info.svg"
          label={texts.IDS_BTN_SHOW_DETAILS_D}
          onPress={() => void showAlertDetails()}
        />
      )}
      <IconButton
        isLabelVisible
        data-item-id="unsubscribeNotificationBtn"
        className="unsubscribe-alert-button"
        src="unsubscribe.svg"
        label={texts.UNSUBSCRIBE}
        onPress={() => void unsubscribeFromSelected()}
      />
    </>
  );
});

import { observer } from "mobx-react-lite";
import { type ReactNode, useRef } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { useRovingTabIndex } from "../../../shared/ui/choices/useRovingTabIndex.ts";
import { Segments } from "../../../shared/ui/fields/Segments.tsx";
import { LoadingDots } from "../../../shared/ui/LoadingDots.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import { LazyRows } from "../../../shared/ui/lists/LazyRows.tsx";
import { useStaleTapGuard } from "../../../shared/ui/lists/useStaleTapGuard.ts";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { SearchBox } from "../../catalogue/SearchBox.tsx";
import type { Alerts } from "../Alerts.ts";
import type { NotificationHistory } from "./NotificationHistory.ts";
import { NotificationItem } from "./NotificationItem.tsx";
import "./notification-list.css";

/** At first, the list draws only this many days. It draws later ones when the user scrolls near them. */
const FIRST_DAYS = 5;

export const NotificationList = observer(function NotificationList({ alerts }: { alerts: Alerts }) {
  const { badgeText, history } = alerts;
  const texts = useTexts();
  return (
    <section className="notification-history-page" data-item-id="alertHistoryPage">
      <div className="alert-history-top-toolbar">
        <Segments
          label={texts.NOTIFICATIONS}
          isFullWidth
          value={history.isUnreadOnly ? "unread" : "all"}
          segments={[
            { value: "all", text: texts.ALL },
            { value: "unread", text: texts.UNREAD, badge: badgeText },
          ]}
          onChange={(value) => history.setUnreadOnly(value === "unread")}
        />
        <SearchBox field={history.searchField} onOpen={history.openSearchField} />
      </div>
      <Days history={history} />
    </section>
  );
});

const Days = observer(function Days({ history }: { history: NotificationHistory }) {
  const { days, failure, isLoading, isSearchActive, notifications } = history;
  const { loadOrShowError, selectedIds, openOrSelect, toggleSelected } = history;
  const texts = useTexts();
  if (isLoading && notifications.length === 0) return <LoadingDots />;
  if (failure) {
    return (
      <EmptyState icon="info.svg" text={failure}>
        <Button onPress={() => void loadOrShowError()}>{texts.IDS_BTN_REFRESH_R}</Button>
      </EmptyState>
    );
  }
  if (days.length === 0) {
    const text = isSearchActive ? texts.MEMBER_SEARCH_NO_RESULTS : texts.NO_DATA_AVAILABLE;
    return <EmptyState icon="bellg.svg" text={text} />;
  }
  return (
    <Rows of={notifications}>
      {days.map((day, index) => (
        <section key={day.title} aria-label={day.title}>
          {day.title && <h2 className="notification-day">{day.title}</h2>}
          <ul>
            <LazyRows
              isBelowScreen={index >= FIRST_DAYS}
              rows={day.notifications}
              getKey={({ id }) => id}
            >
              {(notification) => (
                <NotificationItem
                  notification={notification}
                  isSelected={selectedIds.includes(notification.id)}
                  onTap={openOrSelect}
                  onLongPress={toggleSelected}
                />
              )}
            </LazyRows>
          </ul>
        </section>
      ))}
    </Rows>
  );
});

function Rows({ of, children }: { of: object; children: ReactNode }) {
  const list = useRef<HTMLDivElement>(null);
  useStaleTapGuard(list, of);
  const listeners = useRovingTabIndex(list, "li");
  return (
    <div className="notification-days" ref={list} {...listeners}>
      {children}
    </div>
  );
}

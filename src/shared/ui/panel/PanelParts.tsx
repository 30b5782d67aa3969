import { observer } from "mobx-react-lite";
import { type ReactNode, useLayoutEffect } from "react";
import { Button } from "../Button.tsx";
import { classNames } from "../classNames.ts";
import { ignoreEarlierTaps } from "../input/taps.ts";
import { LoadingDots } from "../LoadingDots.tsx";
import { useTexts } from "../TextsContext.tsx";
import { usePanelPage } from "./panelPage.ts";
import "./panel.css";

type ContentProps = {
  isLoading?: boolean;
  /** Lets the content itself get the focus, so that keys scroll it. For content that may have no controls. */
  isFocusable?: boolean;
  className?: string;
  children?: ReactNode;
};

/** The part of a page that scrolls. It keeps its height while it is loading. */
export function PanelContent(props: ContentProps) {
  const { isLoading = false, isFocusable = false, className, children } = props;
  // React calls the returned function when the content has loaded. Earlier taps were not meant for this
  // content.
  useLayoutEffect(
    () => (isLoading ? () => ignoreEarlierTaps({ hasUserWaited: true }) : undefined),
    [isLoading],
  );
  return (
    <div
      className={classNames("panel-content", className)}
      aria-busy={isLoading}
      tabIndex={isFocusable ? 0 : undefined}
    >
      {children}
      {isLoading && (
        <div className="panel-waiting">
          <LoadingDots />
        </div>
      )}
    </div>
  );
}

/** Fields below each other, for pages on which the user must enter something. */
export function PanelFields({ children }: { children: ReactNode }) {
  return <PanelContent className="panel-fields">{children}</PanelContent>;
}

type TabsProps = {
  /** `Segments` with `isFullWidth`. */
  children: ReactNode;
  /** A text with the number of selected rows. Screen readers read it when it changes. */
  count?: string;
};

export function PanelTabs({ children, count }: TabsProps) {
  return (
    <div className="panel-tabs">
      {children}
      <span className="unseen" role="status">
        {count}
      </span>
    </div>
  );
}

/**
 * Fields on which the list below depends, or a text that explains the list. On a phone in landscape format,
 * they are beside the list.
 */
export function PanelListHeader({ className, children }: Omit<ContentProps, "isLoading">) {
  return <div className={classNames("panel-top", className)}>{children}</div>;
}

/** Controls for the whole list, between the list and the buttons. */
export function PanelListFooter({ children }: { children: ReactNode }) {
  return <div className="panel-foot">{children}</div>;
}

/** The buttons at the end of a page. All have the same width. */
export function PanelButtons({ children }: { children: ReactNode }) {
  return (
    <footer className="panel-bar filter-bottom filter-toolbar" data-item-id="bottomBar">
      {children}
    </footer>
  );
}

type ApplyCancelBarProps = {
  cancelId?: string;
  applyId?: string;
  /**
   * Shows the buttons of a card even before the first change. This is for lists: if the buttons appeared
   * later, the rows could move up, and the next tap would hit Apply.
   */
  isAlwaysVisible?: boolean;
  /** More buttons between Cancel and Apply. */
  children?: ReactNode;
};

/**
 * The buttons Cancel and Apply. Cancel is left out if there are no changes to discard and no page to go back
 * to.
 */
export const ApplyCancelBar = observer(function ApplyCancelBar(props: ApplyCancelBarProps) {
  const { cancelId = "cancelBtn", applyId = "applyBtn", isAlwaysVisible = false, children } = props;
  const { panel, isCard, onBack } = usePanelPage();
  const texts = useTexts();
  const isApplyDisabled = !panel.isChanged && (isCard || isAlwaysVisible);
  if (isApplyDisabled && !isAlwaysVisible) return null;
  return (
    <PanelButtons>
      {(!isApplyDisabled || onBack) && (
        <Button className="cancelBtn" data-item-id={cancelId} onPress={panel.cancelPage}>
          {texts.IDS_BTN_CANCEL_C}
        </Button>
      )}
      {children}
      <Button
        kind={panel.isChanged ? "primary" : "quiet"}
        className="applyBtn"
        data-item-id={applyId}
        disabled={isApplyDisabled}
        onPress={() => void panel.applyAndClose()}
      >
        {texts.IDS_BTN_APPLY_A}
      </Button>
    </PanelButtons>
  );
});

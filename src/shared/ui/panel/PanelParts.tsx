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
  /** Whether the content may have no controls. It can then get the focus itself, so that keys scroll it. */
  isToRead?: boolean;
  className?: string;
  children?: ReactNode;
};

/** The part of a page that scrolls. It keeps its height while it is loading. */
export function PanelContent(props: ContentProps) {
  const { isLoading = false, isToRead = false, className, children } = props;
  // Runs when the content has loaded.
  useLayoutEffect(
    () => (isLoading ? () => ignoreEarlierTaps({ wasAwaited: true }) : undefined),
    [isLoading],
  );
  return (
    <div
      className={classNames("panel-content", className)}
      aria-busy={isLoading}
      tabIndex={isToRead ? 0 : undefined}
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
  /** `Segments` with the full width. */
  children: ReactNode;
  /** A text with the number of selected things. Screen readers read it when it changes. */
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
 * What belongs to the list below: fields on which it depends, or a text that says what it is for. On a phone
 * in landscape format, this is beside the list.
 */
export function PanelTop({ className, children }: Omit<ContentProps, "isLoading">) {
  return <div className={classNames("panel-top", className)}>{children}</div>;
}

/** Controls for the whole list, between the list and the buttons. */
export function PanelFoot({ children }: { children: ReactNode }) {
  return <div className="panel-foot">{children}</div>;
}

/** The buttons at the end of a page. All have the same width. */
export function PanelBar({ children }: { children: ReactNode }) {
  return (
    <footer className="panel-bar filter-bottom filter-toolbar" data-item-id="bottomBar">
      {children}
    </footer>
  );
}

type ChangesBarProps = {
  cancelId?: string;
  applyId?: string;
  /**
   * By default, the buttons of a card appear after the first change. With true, they are always there. This
   * is for lists: if the card is above its target, the rows would otherwise move up, and the next tap would
   * hit Apply.
   */
  isSteady?: boolean;
  /** More buttons between Cancel and Apply. */
  children?: ReactNode;
};

/**
 * The buttons Cancel and Apply. Cancel is left out if there are no changes to discard and no page to go back
 * to.
 */
export const ApplyCancelBar = observer(function ChangesBar(props: ChangesBarProps) {
  const { cancelId = "cancelBtn", applyId = "applyBtn", isSteady = false, children } = props;
  const { panel, isCard, onBack } = usePanelPage();
  const texts = useTexts();
  const isIdle = !panel.isChanged && (isCard || isSteady);
  if (isIdle && !isSteady) return null;
  return (
    <PanelBar>
      {(!isIdle || onBack) && (
        <Button className="cancelBtn" data-item-id={cancelId} onPress={panel.cancel}>
          {texts.IDS_BTN_CANCEL_C}
        </Button>
      )}
      {children}
      <Button
        kind={panel.isChanged ? "primary" : "quiet"}
        className="applyBtn"
        data-item-id={applyId}
        disabled={isIdle}
        onPress={() => void panel.apply()}
      >
        {texts.IDS_BTN_APPLY_A}
      </Button>
    </PanelBar>
  );
});

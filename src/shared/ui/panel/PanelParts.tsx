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
  /** It may hold nothing that takes the focus; then keys scroll it by itself. */
  isToRead?: boolean;
  className?: string;
  children?: ReactNode;
};

/** The part of a page that scrolls. While it loads it keeps its height. */
export function PanelContent(props: ContentProps) {
  const { isLoading = false, isToRead = false, className, children } = props;
  // Once it has loaded.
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

/** Fields below each other, on a page that asks for something. */
export function PanelFields({ children }: { children: ReactNode }) {
  return <PanelContent className="panel-fields">{children}</PanelContent>;
}

type TabsProps = {
  /** `Segments` over the full width. */
  children: ReactNode;
  /** The text that holds the count of what is chosen. It is spoken when it changes. */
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

/** What the list below depends on, or what it is for. On a phone held sideways it stands beside the list. */
export function PanelTop({ className, children }: Omit<ContentProps, "isLoading">) {
  return <div className={classNames("panel-top", className)}>{children}</div>;
}

/** Choices about the whole list, between the list and the bar. */
export function PanelFoot({ children }: { children: ReactNode }) {
  return <div className="panel-foot">{children}</div>;
}

/** The buttons at the end of a page, of equal width. */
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
   * In a card, the bar comes with the first change. Where rows are changed, it has its place before: the
   * rows of a card above its target would move up, and the next tap would hit Apply.
   */
  isSteady?: boolean;
  /** Buttons between the two. */
  children?: ReactNode;
};

/** Cancel and Apply. Cancel is missing where there is nothing to give up, and no page to go back to. */
export const ChangesBar = observer(function ChangesBar(props: ChangesBarProps) {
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

import {
  createContext,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { classNames } from "./classNames.ts";
import { focusPageTitle, isFocusLost } from "./focus.ts";
import { ignoreEarlierTaps } from "./input/taps.ts";
import { loadVisibleImages } from "./RemoteImage.tsx";
import "./page-stack.css";

type Direction = "left" | "right";
type PageChange = { shownPage: string; previousPage?: string; slide?: Direction | undefined };

const PageChangeContext = createContext<PageChange>({ shownPage: "" });

type Props = {
  /** The `name` of the visible `StackedPage`. */
  shownPage: string;
  /** The direction in which the pages slide when another one is shown. By default, there is no animation. */
  slide?: Direction | undefined;
  /** With true, the stack is as high as the visible page. By default, it is as high as its parent element. */
  hasContentHeight?: boolean;
  className?: string;
  children: ReactNode;
};

/**
 * Several pages on top of each other, of which one is visible. The others keep their layout, their scroll
 * position and their embedded pages, but the user can't reach them.
 */
export function PageStack({ shownPage, slide, hasContentHeight, className, children }: Props) {
  const [change, setChange] = useState<PageChange>({ shownPage });
  if (change.shownPage !== shownPage)
    setChange({ shownPage, previousPage: change.shownPage, slide });
  useLayoutEffect(() => {
    if (change.previousPage) ignoreEarlierTaps();
  }, [change]);
  return (
    <PageChangeContext value={change}>
      <div className={classNames("cards", hasContentHeight && "cards-fitted", className)}>
        {children}
      </div>
    </PageChangeContext>
  );
}

type StackedPageProps = {
  name: string;
  /**
   * The object that the page shows. If it changes and the focused element disappears, the page gets the
   * focus.
   */
  subject?: unknown;
  itemId?: string;
  className?: string;
  children?: ReactNode;
};

export function StackedPage({
  name,
  subject,
  itemId = name,
  className,
  children,
}: StackedPageProps) {
  const { shownPage, previousPage, slide } = useContext(PageChangeContext);
  const isShown = name === shownPage;
  const pageElement = useRef<HTMLDivElement>(null);
  const lastFocused = useRef<HTMLElement>(null);
  const isBack = slide === "right";
  useLayoutEffect(() => {
    if (isShown) loadVisibleImages();
  }, [isShown]);
  // If the focus is lost, moves it to the new page. Otherwise, keyboards and screen readers would start at
  // the top of the document. After going back, the focus returns to where it was.
  useLayoutEffect(() => {
    if (!isShown && pageElement.current?.contains(document.activeElement)) {
      lastFocused.current = document.activeElement as HTMLElement;
    }
    if (!isShown || !previousPage || !isFocusLost()) return;
    if (isBack && lastFocused.current?.isConnected)
      lastFocused.current.focus({ preventScroll: true });
    else focusPageTitle(pageElement.current);
  }, [isShown, previousPage, isBack]);
  useLayoutEffect(() => {
    if (subject && isFocusLost()) focusPageTitle(pageElement.current);
  }, [subject]);
  const isSliding = slide && (isShown || name === previousPage);
  return (
    <div
      ref={pageElement}
      tabIndex={-1}
      className={classNames(
        "card",
        !isShown && "card-hidden",
        isSliding && `card-${isShown ? "enters" : "leaves"}-${slide}`,
        className,
      )}
      data-item-id={itemId}
      inert={!isShown}
    >
      {children}
    </div>
  );
}

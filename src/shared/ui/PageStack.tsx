import {
  createContext,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { classNames } from "./classNames.ts";
import { focusPage, isFocusLost } from "./focus.ts";
import { ignoreEarlierTaps } from "./input/taps.ts";
import { loadVisibleImages } from "./RemoteImage.tsx";
import "./page-stack.css";

type Direction = "left" | "right";
type Change = { shown: string; before?: string; slide?: Direction | undefined };

const ChangeContext = createContext<Change>({ shown: "" });

type Props = {
  /** The `name` of the visible `StackedPage`. */
  shown: string;
  /** The direction in which the pages slide when another one is shown. By default, there is no animation. */
  slide?: Direction | undefined;
  /** With true, the stack is as high as the visible page. By default, it is as high as its parent element. */
  isFitted?: boolean;
  className?: string;
  children: ReactNode;
};

/**
 * Several pages on top of each other, of which one is visible. The others keep their layout, their scroll
 * position and their embedded pages, but the user can't reach them.
 */
export function PageStack({ shown, slide, isFitted, className, children }: Props) {
  const [change, setChange] = useState<Change>({ shown });
  if (change.shown !== shown) setChange({ shown, before: change.shown, slide });
  useLayoutEffect(() => {
    if (change.before) ignoreEarlierTaps();
  }, [change]);
  return (
    <ChangeContext value={change}>
      <div className={classNames("cards", isFitted && "cards-fitted", className)}>{children}</div>
    </ChangeContext>
  );
}

type CardProps = {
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

export function StackedPage({ name, subject, itemId = name, className, children }: CardProps) {
  const { shown, before, slide } = useContext(ChangeContext);
  const isShown = name === shown;
  const card = useRef<HTMLDivElement>(null);
  const focused = useRef<HTMLElement>(null);
  const isBack = slide === "right";
  useLayoutEffect(() => {
    if (isShown) loadVisibleImages();
  }, [isShown]);
  // If the focus is lost, moves it to the new page. Otherwise, keyboards and screen readers would start at
  // the top of the document. After going back, the focus returns to where it was.
  useLayoutEffect(() => {
    if (!isShown && card.current?.contains(document.activeElement)) {
      focused.current = document.activeElement as HTMLElement;
    }
    if (!isShown || !before || !isFocusLost()) return;
    if (isBack && focused.current?.isConnected) focused.current.focus({ preventScroll: true });
    else focusPage(card.current);
  }, [isShown, before, isBack]);
  useLayoutEffect(() => {
    if (subject && isFocusLost()) focusPage(card.current);
  }, [subject]);
  const moves = slide && (isShown || name === before);
  return (
    <div
      ref={card}
      tabIndex={-1}
      className={classNames(
        "card",
        !isShown && "card-hidden",
        moves && `card-${isShown ? "enters" : "leaves"}-${slide}`,
        className,
      )}
      data-item-id={itemId}
      inert={!isShown}
    >
      {children}
    </div>
  );
}

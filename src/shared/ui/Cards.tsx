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
import { fetchSeenPictures } from "./Picture.tsx";
import "./cards.css";

type Direction = "left" | "right";
type Change = { shown: string; before?: string; slide?: Direction | undefined };

const ChangeContext = createContext<Change>({ shown: "" });

type Props = {
  /** The name of the card to show. */
  shown: string;
  /** Where the cards move when the next one comes; without it they change at once. */
  slide?: Direction | undefined;
  /** As high as the card that shows, in place of the height around. */
  isFitted?: boolean;
  className?: string;
  children: ReactNode;
};

/**
 * Pages in one place, of which one shows. The others stay as they are: laid out, scrolled, with
 * their inline pages running, but out of reach.
 */
export function Cards({ shown, slide, isFitted, className, children }: Props) {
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
  /** What the card is about. When something else takes its place, the card gets the focus. */
  subject?: unknown;
  itemId?: string;
  className?: string;
  children?: ReactNode;
};

export function Card({ name, subject, itemId = name, className, children }: CardProps) {
  const { shown, before, slide } = useContext(ChangeContext);
  const isShown = name === shown;
  const card = useRef<HTMLDivElement>(null);
  const focused = useRef<HTMLElement>(null);
  const isBack = slide === "right";
  useLayoutEffect(() => {
    if (isShown) fetchSeenPictures();
  }, [isShown]);
  // Keyboards and screen readers go on from the new page, not from the top of the document, and
  // after going back from where they left it.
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

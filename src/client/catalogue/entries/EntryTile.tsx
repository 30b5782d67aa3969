import { memo, useEffect, useState } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { useLongPress } from "../../../shared/ui/input/useLongPress.ts";
import { RemoteImage } from "../../../shared/ui/RemoteImage.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { ViewMode } from "../Catalogue.ts";
import { EntryName } from "./EntryName.tsx";
import type { Entry } from "./entries.ts";
import "./entry-tile.css";

type Props = {
  entry: Entry;
  viewMode: ViewMode;
  isHighlighted: boolean;
  /** Undefined unless the user is selecting entries. The tile then has a checkbox. */
  isSelected: boolean | undefined;
  topPx: number;
  leftPx: number;
  widthPx: number;
  heightPx: number;
  /** The list scrolls too fast to load more images. Images that are already visible stay. */
  isScrollingFast: boolean;
  /**
   * The number of steps to wait before the image is shown. If all images of a list appeared at the same
   * moment, scrolling would stutter.
   */
  delaySteps: number;
  onOpen: (entry: Entry) => void;
  onLongPress: (entry: Entry, element: Element) => boolean;
};

const DELAY_STEP_MS = 32;

/** A folder or dashboard in a list. Memoised, so that scrolling doesn't draw it again. */
export const EntryTile = memo(function EntryTile(props: Props) {
  const {
    entry,
    viewMode,
    topPx,
    leftPx,
    widthPx,
    heightPx,
    isScrollingFast,
    delaySteps,
    isHighlighted,
    isSelected,
    onOpen,
    onLongPress,
  } = props;
  const holdListeners = useLongPress((element) => onLongPress(entry, element));
  const texts = useTexts();
  return (
    <li
      className="entry"
      style={{
        transform: `translate(${leftPx}px, ${topPx}px)`,
        inlineSize: widthPx,
        blockSize: heightPx,
      }}
    >
      <button
        type="button"
        className={classNames(
          entry.isFolder ? "dashboard-folder" : "dashboard-item",
          `entry-${viewMode}`,
          isHighlighted && "orvane-selected",
        )}
        {...(isSelected !== undefined && { role: "checkbox", "aria-checked": isSelected })}
        onClick={() => onOpen(entry)}
        {...holdListeners}
      >
        {isSelected !== undefined && <span className="entry-box" />}
        {entry.isFolder ? (
          <Icon src="foldergrid.svg" className="folder-icon folder-closed" />
        ) : (
          <DashboardImage
            key={entry.image}
            entry={entry}
            isScrollingFast={isScrollingFast}
            delaySteps={delaySteps}
          />
        )}
        <EntryName
          key={`${isSelected !== undefined}`}
          name={entry.name}
          widthPx={widthPx}
          heightPx={heightPx}
        />
        {entry.isFolder && <span className="unseen">{texts.FOLDER}</span>}
        {entry.note && <span className="entry-note">{entry.note}</span>}
      </button>
    </li>
  );
});

type ScreenshotProps = Pick<Props, "entry" | "isScrollingFast" | "delaySteps">;

function DashboardImage({ entry: { image, badge }, isScrollingFast, delaySteps }: ScreenshotProps) {
  const [isImageShown, setImageShown] = useState(false);
  useEffect(() => {
    if (isScrollingFast || isImageShown) return;
    const timer = setTimeout(() => setImageShown(true), delaySteps * DELAY_STEP_MS);
    return () => clearTimeout(timer);
  }, [isScrollingFast, isImageShown, delaySteps]);
  const placeholder = <Icon src="graphviewg.svg" className="entry-no-picture" />;
  return (
    <span className="entry-picture">
      {isImageShown && !image && placeholder}
      {isImageShown && image && (
        <RemoteImage src={image} alt="" decoding="async" draggable={false} fallback={placeholder} />
      )}
      {badge && <span className={classNames("ready-status", badge.className)}>{badge.text}</span>}
    </span>
  );
}

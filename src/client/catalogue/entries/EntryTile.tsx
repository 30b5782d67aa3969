import { memo, useEffect, useState } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { useLongPress } from "../../../shared/ui/input/useLongPress.ts";
import { RemoteImage } from "../../../shared/ui/RemoteImage.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { Look } from "../Catalogue.ts";
import { EntryName } from "./EntryName.tsx";
import type { Entry } from "./entries.ts";
import "./entry-tile.css";

type Props = {
  entry: Entry;
  look: Look;
  isSelected: boolean;
  /** Undefined unless the user is selecting entries. The tile then has a checkbox. */
  isChosen: boolean | undefined;
  topPx: number;
  leftPx: number;
  widthPx: number;
  heightPx: number;
  /** The list scrolls too fast to load more images. Those that are already visible stay. */
  isFlying: boolean;
  /** Delays the image. If all images of a list appeared at the same moment, scrolling would stutter. */
  turn: number;
  onOpen: (entry: Entry) => void;
  onHold: (entry: Entry, element: Element) => boolean;
};

const TURN_MS = 32;

/** A folder or dashboard in a list. Scrolling doesn't redraw it. */
export const EntryTile = memo(function EntryTile(props: Props) {
  const {
    entry,
    look,
    topPx,
    leftPx,
    widthPx,
    heightPx,
    isFlying,
    turn,
    isSelected,
    isChosen,
    onOpen,
    onHold,
  } = props;
  const holdListeners = useLongPress((element) => onHold(entry, element));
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
          `entry-${look}`,
          isSelected && "orvane-selected",
        )}
        {...(isChosen !== undefined && { role: "checkbox", "aria-checked": isChosen })}
        onClick={() => onOpen(entry)}
        {...holdListeners}
      >
        {isChosen !== undefined && <span className="entry-box" />}
        {entry.isFolder ? (
          <Icon src="foldergrid.svg" className="folder-icon folder-closed" />
        ) : (
          <Screenshot key={entry.image} entry={entry} isFlying={isFlying} turn={turn} />
        )}
        <EntryName
          key={`${isChosen !== undefined}`}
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

type ScreenshotProps = Pick<Props, "entry" | "isFlying" | "turn">;

function Screenshot({ entry: { image, status }, isFlying, turn }: ScreenshotProps) {
  const [isSeen, setSeen] = useState(false);
  useEffect(() => {
    if (isFlying || isSeen) return;
    const timer = setTimeout(() => setSeen(true), turn * TURN_MS);
    return () => clearTimeout(timer);
  }, [isFlying, isSeen, turn]);
  const sign = <Icon src="graphviewg.svg" className="entry-no-picture" />;
  return (
    <span className="entry-picture">
      {isSeen && !image && sign}
      {isSeen && image && (
        <RemoteImage src={image} alt="" decoding="async" draggable={false} standIn={sign} />
      )}
      {status && (
        <span className={classNames("ready-status", status.className)}>{status.text}</span>
      )}
    </span>
  );
}

import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { formatUtc } from "../../shared/text/dateFormats.ts";
import { Icon } from "../../shared/ui/Icon.tsx";
import { iconOf } from "./iconOf.ts";
import type { Item } from "./items.ts";
import "./item-row.css";

type Props = {
  item: Item;
  dateFormat: string;
  /** Whether resources show their author and date. Comments always do. */
  showsAuthor?: boolean;
  onOpen: (address: string) => void;
};

/** Shows a resource or a comment. */
export const ItemRow = observer(function ItemRow(props: Props) {
  const { item, dateFormat, showsAuthor = false, onOpen } = props;
  const { author, createdOn } = item;
  const date = createdOn && formatUtc(createdOn, dateFormat);
  if ("text" in item) {
    return (
      <div className="knowledge-item">
        <Icon src="comment.svg" />
        <ItemTexts author={author} date={date}>
          <span className="knowledge-comment">{item.text}</span>
        </ItemTexts>
      </div>
    );
  }
  const { address, description, fileType, title } = item;
  const content = (
    <>
      <Icon src={iconOf(fileType)} />
      <ItemTexts {...(showsAuthor && { author, date })}>
        <span className="knowledge-title">{title}</span>
        {description && <span className="knowledge-detail">{description}</span>}
      </ItemTexts>
    </>
  );
  if (!address) return <div className="knowledge-item">{content}</div>;
  return (
    <button type="button" className="knowledge-item" onClick={() => onOpen(address)}>
      {content}
    </button>
  );
});

type TextsProps = { author?: string; date?: string | undefined; children: ReactNode };

function ItemTexts({ author, date, children }: TextsProps) {
  return (
    <span className="knowledge-texts">
      {author && <strong>{author}</strong>}
      {children}
      {date && <span className="knowledge-detail">{date}</span>}
    </span>
  );
}

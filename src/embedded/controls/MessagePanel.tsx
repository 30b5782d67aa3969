import "./message-panel.css";

type Props = { text: string; isHidden?: boolean };

/** A centred message, shown when there is no content. */
export function MessagePanel({ text, isHidden }: Props) {
  if (isHidden) return null;
  return (
    <div className="message-panel">
      <div className="message-panel-content">{text}</div>
    </div>
  );
}

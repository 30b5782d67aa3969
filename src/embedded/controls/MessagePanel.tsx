import "./message-panel.css";

type Props = { text: string; isHidden?: boolean };

/** Stands in the middle, in place of content that isn't there. */
export function MessagePanel({ text, isHidden }: Props) {
  if (isHidden) return null;
  return (
    <div className="message-panel">
      <div className="message-panel-content">{text}</div>
    </div>
  );
}

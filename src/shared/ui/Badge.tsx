import "./badge.css";

export function Badge({ text }: { text: string }) {
  return <span className="badge">{text}</span>;
}

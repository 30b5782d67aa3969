import { observer } from "mobx-react-lite";
import type { MessageList } from "./MessageList.ts";
import "./messages.css";

const writeTime = new Intl.DateTimeFormat("en-GB", { hour: "2-digit", minute: "2-digit" }).format;

export const MessagesView = observer(function MessagesView({ list }: { list: MessageList }) {
  return (
    <section className="viewer-messages" aria-label="Messages">
      <header>
        <h2>Messages</h2>
        {list.messages.length > 0 && (
          <button type="button" className="viewer-text-button" onClick={list.clear}>
            Clear
          </button>
        )}
      </header>
      <div role="log">
        {list.messages.map(({ id, time, text, isFailure }) => (
          <p key={id} className="viewer-message" data-failure={isFailure || undefined}>
            <time>{writeTime(time)}</time>
            <span>{text}</span>
          </p>
        ))}
      </div>
    </section>
  );
});

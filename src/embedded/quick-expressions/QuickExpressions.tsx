import { SimpleListView } from "../controls/lists/SimpleListView.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import "../window/dialog-frame.css";
import "./quick-expressions.css";

type Props = {
  /** The names of the expressions, such as "memberName". */
  data?: readonly string[];
  /** Inserts an expression, such as `{{memberName}}`, into the notification. */
  fieldUpdater: (token: string) => void;
};

/** A panel with expressions that the user can insert into the text of a notification. */
export function QuickExpressions({ data, fieldUpdater }: Props) {
  const texts = useEmbeddedTexts();
  return (
    <section className="embedded-dialog quick-expressions" aria-label={texts.ADD_QUICK_EXPRESSION}>
      <header className="quick-expressions-header drag-delegate">
        {texts.ADD_QUICK_EXPRESSION}
      </header>
      {data ? (
        <SimpleListView
          className="quick-expressions-list"
          label={texts.ADD_QUICK_EXPRESSION}
          items={data.map((name) => `{{${name}}}`)}
          cellRenderer={(token) => (
            <button type="button" className="quick-expression" onClick={() => fieldUpdater(token)}>
              <span>{token}</span>
              <span className="quick-expression-add">{texts.ADD_THIS_EXPRESSION}</span>
            </button>
          )}
        />
      ) : (
        <p className="quick-expressions-no-data">{texts.NO_DATA_AVAILABLE}</p>
      )}
    </section>
  );
}

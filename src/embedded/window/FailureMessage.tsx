import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import "./failure-message.css";

type Props = {
  message: string | undefined;
  /** Called when the user clicks "Try Again". */
  onRetry?: (() => void) | undefined;
};

export function FailureMessage({ message, onRetry }: Props) {
  const texts = useEmbeddedTexts();
  if (!message) return null;
  return (
    <p className="embedded-message" role="alert">
      {message}{" "}
      {onRetry && (
        <button type="button" className="embedded-retry" onClick={onRetry}>
          {texts.TRY_AGAIN}
        </button>
      )}
    </p>
  );
}

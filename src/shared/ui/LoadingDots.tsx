import { useTexts } from "./TextsContext.tsx";
import "./loading-dots.css";

/** Something is under way. */
export function LoadingDots() {
  return (
    <span className="loading-dots">
      <span className="unseen">{useTexts().LOADING}</span>
      <span className="loading-dot" />
      <span className="loading-dot" />
      <span className="loading-dot" />
    </span>
  );
}

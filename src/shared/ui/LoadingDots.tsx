import { useTexts } from "./TextsContext.tsx";
import "./loading-dots.css";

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

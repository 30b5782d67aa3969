import { LoadingDots } from "../../shared/ui/LoadingDots.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import "./loading-mask.css";

/**
 * Covers the nearest positioned element around it. The mask appears after a short delay, so that it doesn't
 * flicker.
 */
export function LoadingMask({ isShown }: { isShown: boolean }) {
  const texts = useEmbeddedTexts();
  if (!isShown) return null;
  return (
    <div className="embedded-loading-mask" role="status">
      <span aria-hidden="true">
        <LoadingDots />
      </span>
      <span className="embedded-loading-words">{texts.LOADING}</span>
    </div>
  );
}

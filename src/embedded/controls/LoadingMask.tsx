import { LoadingDots } from "../../shared/ui/LoadingDots.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import "./loading-mask.css";

/** Covers the positioned element around it while that waits. Quick answers don't let it flicker. */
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

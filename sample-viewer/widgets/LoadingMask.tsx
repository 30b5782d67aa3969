import "./loading-mask.css";

/** Covers what waits for the server. */
export function LoadingMask() {
  return (
    <div className="viewer-loading" role="status">
      <span className="viewer-dots" aria-hidden="true">
        <i />
        <i />
        <i />
      </span>
      Loading...
    </div>
  );
}

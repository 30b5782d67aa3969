import "./loading-mask.css";

/** Covers a part of the page that is waiting for the server. */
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

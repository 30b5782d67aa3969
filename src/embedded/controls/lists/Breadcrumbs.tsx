import type { ReactNode } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import "./breadcrumbs.css";

export interface PathStep {
  readonly text: string;
  readonly icon?: ReactNode;
  readonly onClick: () => void;
}

/** The path to the shown folder. Each step is a button that leads back. */
export function Breadcrumbs({ path, label }: { path: readonly PathStep[]; label: string }) {
  return (
    <nav className="breadcrumb-bar" aria-label={label}>
      {path.map(({ text, icon, onClick }, index) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: steps are identified by their position.
          key={index}
          type="button"
          className={classNames("path-item", index > 0 && "nonroot")}
          aria-current={index === path.length - 1 ? "location" : undefined}
          onClick={onClick}
        >
          {icon && <span className="path-icon">{icon}</span>}
          {text}
        </button>
      ))}
    </nav>
  );
}

import type { ReactNode } from "react";
import { classNames } from "../../shared/ui/classNames.ts";

type Props = { label: string; className?: string | undefined; children: ReactNode };

/**
 * A control with its label above. Screen readers ignore this label, because the control has the same name
 * itself.
 */
export function Field({ label, className, children }: Props) {
  return (
    <div className={classNames("dynamic-filters-field", className)}>
      <span aria-hidden="true">{label}</span>
      {children}
    </div>
  );
}

import type { ReactNode } from "react";

/** A control with its name above it, which the control also tells screen readers. */
export function Field({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="dynamic-filters-field">
      <span aria-hidden="true">{label}</span>
      {children}
    </div>
  );
}

import type { HostDialogProps } from "./HostDialogProps.ts";
import { PlainWindow } from "./PlainWindow.tsx";

/**
 * Shown in place of a dialog that this page doesn't have. Lists the properties with which a view has
 * requested the dialog.
 */
export function MissingDialog({ window, configuration }: HostDialogProps) {
  const { type, ...properties } = configuration;
  const facts = Object.entries(properties).filter(([, value]) =>
    ["string", "number", "boolean"].includes(typeof value),
  );
  return (
    <PlainWindow title={type} window={window}>
      <p>This is done elsewhere. It would be about:</p>
      <dl className="viewer-facts">
        {facts.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{String(value)}</dd>
          </div>
        ))}
      </dl>
    </PlainWindow>
  );
}

import { toList, toObject } from "../../src/shared/core/json.ts";
import type { HostDialogProps } from "./HostDialogProps.ts";
import { PlainWindow } from "./PlainWindow.tsx";

/** Lists the dashboards to which a widget links. */
export function LinksDialog({ window, viewer, configuration }: HostDialogProps) {
  const links = toList(configuration.links).map(toObject);
  return (
    <PlainWindow title="More about this" window={window}>
      <ul className="viewer-choices">
        {links.map(({ title, name, dashboardId }) => (
          <li key={String(name)}>
            <button
              type="button"
              disabled={typeof dashboardId !== "string"}
              onClick={() => void viewer.openDashboard(String(dashboardId))}
            >
              {String(title || name)}
            </button>
          </li>
        ))}
      </ul>
    </PlainWindow>
  );
}

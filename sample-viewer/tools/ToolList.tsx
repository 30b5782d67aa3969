import { observer } from "mobx-react-lite";
import type { Viewer } from "../Viewer.ts";
import { useRecord } from "../widgets/useRecord.ts";
import type { Tool } from "./Tool.ts";
import { tools } from "./tools.ts";
import "./tools.css";

type Props = { viewer: Viewer; isWaiting: boolean };

/** All tools. Those that can't be used for the selected widget are disabled. */
export const ToolList = observer(function ToolList({ viewer, isWaiting }: Props) {
  const { chosen } = viewer;
  // Draw the list again when the widget changes, because its content decides which tools can be used.
  useRecord(chosen?.record);
  const groups: [Tool["group"], string][] = [
    ["widget", chosen?.title ?? "No widget chosen"],
    ["filters", "Filters"],
    ["dashboard", "Dashboard"],
  ];
  const fits = ({ group, fits: isFitting = () => true }: Tool) =>
    group !== "widget" || (chosen !== undefined && isFitting(chosen));
  return (
    <nav className="viewer-tools" aria-label="Tools" inert={isWaiting}>
      {groups.map(([group, title]) => {
        const own = tools.filter((tool) => tool.group === group);
        if (own.length === 0) return null;
        return (
          <section key={group} aria-label={title}>
            <h2>{title}</h2>
            {own.map((tool) => (
              <button
                key={tool.title}
                type="button"
                disabled={!viewer.dashboard || !fits(tool)}
                onClick={({ currentTarget }) => tool.open(viewer, currentTarget)}
              >
                {tool.title}
              </button>
            ))}
          </section>
        );
      })}
    </nav>
  );
});

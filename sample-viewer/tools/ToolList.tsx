import { observer } from "mobx-react-lite";
import type { Viewer } from "../Viewer.ts";
import { useRecord } from "../widgets/useRecord.ts";
import type { Tool } from "./Tool.ts";
import { tools } from "./tools.ts";
import "./tools.css";

type Props = { viewer: Viewer; isBlocked: boolean };

/** All tools. Those that can't be used for the selected widget are disabled. */
export const ToolList = observer(function ToolList({ viewer, isBlocked }: Props) {
  const { selectedWidget } = viewer;
  // Draw the list again when the widget changes, because its content decides which tools can be used.
  useRecord(selectedWidget?.record);
  const groups: [Tool["group"], string][] = [
    ["widget", selectedWidget?.title ?? "No widget chosen"],
    ["filters", "Filters"],
    ["dashboard", "Dashboard"],
  ];
  const fits = ({ group, isUsable: isFitting = () => true }: Tool) =>
    group !== "widget" || (selectedWidget !== undefined && isFitting(selectedWidget));
  return (
    <nav className="viewer-tools" aria-label="Tools" inert={isBlocked}>
      {groups.map(([group, title]) => {
        const toolsInGroup = tools.filter((tool) => tool.group === group);
        if (toolsInGroup.length === 0) return null;
        return (
          <section key={group} aria-label={title}>
            <h2>{title}</h2>
            {toolsInGroup.map((tool) => (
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

import { useState } from "react";
import { findDialogWidget } from "../findDialogWidget.ts";
import type { HostDialogProps } from "../HostDialogProps.ts";
import { PlainWindow } from "../PlainWindow.tsx";
import { useSubmission } from "../useSubmission.ts";
import {
  describeMembers,
  type FilterItem,
  readFilterItems,
  toRequestFilters,
} from "./FilterItem.ts";

/** Changes the filters of a widget or, without a widget, of the whole dashboard. */
export function FiltersDialog({ window, viewer, configuration }: HostDialogProps) {
  const { dashboard, server } = viewer;
  const widget = findDialogWidget(dashboard, configuration);
  const [items, setItems] = useState(() =>
    widget
      ? readFilterItems(widget.record.get("filters")).filter(({ group }) => group === "widget")
      : readFilterItems(dashboard?.record.get("filterList")).filter(
          ({ keyId }) => Number(keyId) > 0,
        ),
  );
  const { isWaiting, message, submit } = useSubmission(server);
  const edit = (item: FilterItem) => {
    const setFilters = ([changed]: readonly FilterItem[]) =>
      setItems(
        items.map((other) =>
          other === item && changed ? { ...other, ...pickMembers(changed) } : other,
        ),
      );
    window.addDialog({
      type: "membersdialog",
      filterItem: item,
      filterUpdateProxy: { setFilters },
      applyButtonText: "OK",
    });
  };
  const apply = async () => {
    const path = widget ? ["widgets", String(widget.id), "filters"] : ["filters"];
    const body = toRequestFilters(items);
    dashboard?.applyAnswer(await server.fetchData(dashboard.getRequestPath(...path), { body }));
    window.close();
    return undefined;
  };
  return (
    <PlainWindow
      title={`Filters: ${widget?.title ?? dashboard?.name}`}
      window={window}
      draft={items}
      message={message}
      isDisabled={isWaiting}
      staysOpen
      onApply={() => void submit(apply)}
    >
      {items.length === 0 && <p>There is nothing to filter by.</p>}
      <ul className="viewer-choices">
        {items.map((item) => (
          <li key={`${item.identifier} ${item.group}`}>
            <button type="button" onClick={() => edit(item)}>
              {item.name}
              <small>{describeMembers(item)}</small>
            </button>
          </li>
        ))}
      </ul>
    </PlainWindow>
  );
}

/** If the user selects the members, these no longer depend on rules. */
const pickMembers = ({ members, isExclude }: FilterItem) => ({
  members,
  isExclude,
  filterTreeFilter: null,
});

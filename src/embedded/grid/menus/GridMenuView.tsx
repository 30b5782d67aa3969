import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import { ContextMenu } from "../../controls/ContextMenu.tsx";
import { readCellValue } from "../columns/rowHeaders.ts";
import type { GridMenu } from "./GridMenu.ts";

type Props = { menu: GridMenu };

export const GridMenuView = observer(function GridMenuView({ menu }: Props) {
  const { opened, target, entries } = menu;
  const beside = opened?.button;
  useEffect(() => {
    beside?.setAttribute("aria-expanded", "true");
    return () => beside?.removeAttribute("aria-expanded");
  }, [beside]);
  // When the host page removes the grid, close the menu. Otherwise, it would be open when the grid is shown
  // again.
  useEffect(() => menu.close, [menu]);
  if (!beside || !target || entries.length === 0) return null;
  const { def, cell } = target;
  return (
    <ContextMenu
      label={String(readCellValue(cell?.line.row, def) ?? def.headerName)}
      entries={entries}
      // Open the menu beside the whole header, so that the figures of the column stay visible.
      beside={beside.closest(".widgetgrid-header-cell") ?? beside}
      onSelect={menu.runItem}
      onClose={menu.close}
    />
  );
});

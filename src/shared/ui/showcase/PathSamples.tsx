import { useState } from "react";
import { Menu } from "../floating/Menu.tsx";
import { type BreadcrumbItem, Breadcrumbs } from "../headers/Breadcrumbs.tsx";
import { SelectionBar } from "../headers/SelectionBar.tsx";
import { IconButton } from "../Icon.tsx";
import { ListRow } from "../lists/ListRow.tsx";

const items = ["Europe", "Benelux", "Antwerp", "Department"].map((text, index) => ({
  id: text,
  text,
  isCurrent: index === 3,
}));

export function PathSamples() {
  const [menu, setMenu] = useState<{ item: BreadcrumbItem; target: Element }>();
  const close = () => setMenu(undefined);
  return (
    <>
      <div className="showcase-frame">
        <SelectionBar title="Best-Selling Products" count="(3)" onBack={close}>
          <IconButton src="downarrowg.svg" label="Downlevel" />
          <IconButton src="maxg.svg" label="Expand" />
        </SelectionBar>
      </div>
      <div className="showcase-frame">
        <Breadcrumbs
          label="Sales and Plan by Region"
          items={items.map((item) => ({ ...item, isOpen: item.id === menu?.item.id }))}
          onPress={(item, { currentTarget }) => setMenu({ item, target: currentTarget })}
        />
      </div>
      {menu && (
        <Menu title={menu.item.text} target={menu.target} onClose={close}>
          <ListRow text="Uplevel to Here" onPress={close} />
          <ListRow text="Edit" onPress={close} />
          <ListRow text="Remove" onPress={close} />
          <ListRow text="Clear Path" onPress={close} />
        </Menu>
      )}
    </>
  );
}

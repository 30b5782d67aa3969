import { useState } from "react";
import { Choices, SelectedRow } from "../choices/Choices.tsx";
import { SearchHeader } from "../headers/SearchHeader.ts";
import { SearchHeaderView } from "../headers/SearchHeaderView.tsx";
import { SimpleHeader } from "../headers/SimpleHeader.tsx";
import { IconButton } from "../Icon.tsx";
import { EmptyState } from "../lists/EmptyState.tsx";
import { ListRow } from "../lists/ListRow.tsx";
import { DragHandle, ReorderableList } from "../reorder/ReorderableList.tsx";
import { useTexts } from "../TextsContext.tsx";

export function ListSamples() {
  const texts = useTexts();
  const [header] = useState(() => new SearchHeader(() => texts, "Product groups"));
  return (
    <>
      <div className="showcase-frame">
        <SearchHeaderView header={header} subTitle="248 members" />
      </div>
      <div className="showcase-frame">
        <SimpleHeader title="Sales Reports" onBack={() => undefined}>
          <IconButton src="searchg.svg" label="Search" />
        </SimpleHeader>
        <ListRow icon="foldergrid.svg" text="Northern Region" detail="12 dashboards" />
        <ListRow
          icon="graphviewg.svg"
          text="Revenue and margin by product group, all stores"
          detail="Opened yesterday"
        />
      </div>
      <div className="showcase-frame">
        <OrderSample />
      </div>
      <div className="showcase-frame">
        <EmptyState icon="favb.svg" text="No dashboards have been marked as favorites yet." />
      </div>
    </>
  );
}

function OrderSample() {
  const [groups, setGroups] = useState(["Region", "Store", "Department", "Product"]);
  const move = (from: number, to: number) =>
    setGroups(groups.toSpliced(from, 1).toSpliced(to, 0, groups[from] ?? ""));
  return (
    <ReorderableList onMove={move}>
      <Choices label="Group By">
        {groups.map((group, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a moved row keeps the focus in its new place.
          <SelectedRow key={index} text={group} handle={<DragHandle label={`Move ${group}`} />} />
        ))}
      </Choices>
    </ReorderableList>
  );
}

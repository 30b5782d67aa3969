import { useState } from "react";
import { SearchHeader } from "../headers/SearchHeader.ts";
import { SearchHeaderView } from "../headers/SearchHeaderView.tsx";
import { SimpleHeader } from "../headers/SimpleHeader.tsx";
import { IconButton } from "../Icon.tsx";
import { EmptyState } from "../lists/EmptyState.tsx";
import { ListRow } from "../lists/ListRow.tsx";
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
        <EmptyState icon="favb.svg" text="No dashboards have been marked as favorites yet." />
      </div>
    </>
  );
}

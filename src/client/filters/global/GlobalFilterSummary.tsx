import { observer } from "mobx-react-lite";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { FilterMember } from "../../widgets/Filter.ts";
import type { GlobalFilters } from "./GlobalFilters.ts";
import type { GlobalFilterRow } from "./globalFilterRows.ts";
import "../../../shared/ui/choices/pills.css";
import "./global-filters.css";

const PILLS_IN_LINE = 5;
const MAX_PILLS = 10;

/** Lists the locked filters on the home page. Draws nothing if there are none. */
export const GlobalFilterSummary = observer(function GlobalFilterSummary(props: {
  global: GlobalFilters;
}) {
  const { unlockAllAfterConfirmation, rows } = props.global;
  const texts = useTexts();
  if (rows.length === 0) return null;
  return (
    <section className="global-filters" data-item-id="globalfilterpanel">
      <header className="global-filters-header">
        <h2>{texts.GLOBAL_FILTERS}</h2>
        <IconButton
          src="x.svg"
          className="global-filters-remove-link"
          data-item-id="removeGlobalfiltersLink"
          label={texts.CLEAR_GLOBAL_FILTER}
          onPress={() => void unlockAllAfterConfirmation()}
        />
      </header>
      <ul className="global-filters-list">
        {rows.map((row) => (
          <Row key={row.filterId} row={row} />
        ))}
      </ul>
    </section>
  );
});

function Row({ row }: { row: GlobalFilterRow }) {
  const { collectionName, dim, isExcluded, members } = row;
  const texts = useTexts();
  return (
    <li>
      <h3>
        {dim}
        {members && ` (${members.length})`}
        {isExcluded && ` - ${texts.EXCLUDED}`}
      </h3>
      {members ? (
        <MemberPills members={members} />
      ) : (
        <div className="global-filters-line">
          <span className="pill">{collectionName}</span>
        </div>
      )}
    </li>
  );
}

function MemberPills({ members }: { members: readonly FilterMember[] }) {
  const texts = useTexts();
  const shown = members.slice(0, MAX_PILLS);
  const lines = [shown.slice(0, PILLS_IN_LINE), shown.slice(PILLS_IN_LINE)];
  const more = members.length - shown.length;
  if (members.length === 0) {
    return (
      <div className="global-filters-line">
        <span className="pill pill-all">{texts.ALL}</span>
      </div>
    );
  }
  return lines.map(
    (line, index) =>
      line.length > 0 && (
        <div key={line[0]?.value} className="global-filters-line">
          {line.map(({ name, value }) => (
            <span key={value} className="pill">
              {name ?? value}
            </span>
          ))}
          {index === 1 && more > 0 && (
            <span className="pill global-filter-collapsed-count-pill">+{more}</span>
          )}
        </div>
      ),
  );
}

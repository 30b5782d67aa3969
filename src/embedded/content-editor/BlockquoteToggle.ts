import { type Command, Extension } from "@tiptap/core";
import { TextSelection } from "@tiptap/pm/state";
import { findWrapping, liftTarget } from "@tiptap/pm/transform";

/**
 * Puts the selected text into a quote, or removes the quote around it. A list is quoted as a whole, because
 * its items can't start with a quote.
 */
const toggleQuote: Command = ({ dispatch, state, tr }) => {
  const { blockquote } = state.schema.nodes;
  // If the user has selected everything, the selection starts outside of all quotes. Move its ends into the
  // text.
  const { $from, $to } = TextSelection.between(tr.selection.$from, tr.selection.$to);
  if (!blockquote) return false;
  const quoted = $from.blockRange($to, ({ type }) => type === blockquote);
  const target = quoted && liftTarget(quoted);
  if (quoted && target != null) {
    if (dispatch) tr.lift(quoted, target);
    return true;
  }
  const range = $from.blockRange(
    $to,
    ({ type }) => type.contentMatch.matchType(blockquote) !== null,
  );
  const wrapping = range && findWrapping(range, blockquote);
  if (wrapping && dispatch) tr.wrap(range, wrapping);
  return Boolean(wrapping);
};

/** Replaces the editor's own command, which the toolbar button and the keyboard shortcut use. */
export const BlockquoteToggle = Extension.create({
  name: "wholeQuotes",
  addCommands: () => ({ toggleBlockquote: () => toggleQuote }),
});

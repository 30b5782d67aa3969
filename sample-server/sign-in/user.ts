import { refuse, type SignedInCall, type SignedInRoutes } from "../routing.ts";

export const userRoutes: SignedInRoutes = {
  "user/changePassword": changePassword,
  "user/updateCurrencySetting": changeCurrency,
};

function changePassword({ session, fields }: SignedInCall): unknown {
  if (fields.password !== session.user.password) return refuse(400, "The old password is wrong.");
  if (!fields.newPassword) return refuse(400, "The new password is empty.");
  session.user.password = fields.newPassword;
  session.user.passwordResetMessage = undefined;
  return {};
}

function changeCurrency({ session, fields }: SignedInCall): unknown {
  const currency = session.dataSet.currencies.find(
    ({ id }) => id === fields.selectedCurrencyTableId,
  );
  if (!currency) return refuse(400, "There is no such currency table.");
  session.user.currencyId = currency.id;
  return {};
}

import { encoded, integer, just, type Questions, record, text } from "../shapes.ts";
import { form } from "./forms.ts";
import { id } from "./values.ts";

export const signIn: Questions = {
  "POST authentication/servers": {
    "names of the data sets": { ...form, action: text },
  },
  "POST authentication/styleSettings": {
    "look before the sign-in": { ...form, action: text, serverIndex: integer },
  },
  "POST authentication/login": {
    "with a password": {
      ...form,
      username: encoded(text),
      password: encoded(text),
      serverIndex: integer,
    },
    "with an identity": {
      ...form,
      username: encoded(text),
      password: encoded(text),
      federatedUserInfo: record({ federatedId: text, authenticationServiceBaseUrl: text }),
      serverIndex: integer,
    },
  },
  "POST authentication/singleSignOn": {
    "where to sign in": { ...form, isSSO: just(true), serverIndex: integer },
  },
  "POST keepAlive": {
    "is the session known": { testSession: just(true) },
  },
  "POST user/changePassword": {
    password: { ...form, action: text, password: encoded(text), newPassword: encoded(text) },
  },
  "POST user/updateCurrencySetting": {
    currency: { ...form, action: text, selectedCurrencyTableId: id },
  },
};

/*
 * Joins the Thai texts, one JSON file for each group, into a single object that
 * `TranslationTables` hands out as the table of 'th-TH'. The imports are static, so the first
 * dynamic import of this module brings in all groups together, and a group can't be missing or
 * late once the table is there. The import names are camel case only because they must be
 * identifiers; the names that callers use are the keys of the exported object. Within this module
 * `document` means the imported group and hides the browser's global of that name.
 */
import warning from '../../../../assets/i18n/th-TH/warning.json';
import app from '../../../../assets/i18n/th-TH/app.json';
import paymentChannels from '../../../../assets/i18n/th-TH/payment_channels.json';
import itemTypes from '../../../../assets/i18n/th-TH/item_types.json';
import items from '../../../../assets/i18n/th-TH/items.json';
import sidebar from '../../../../assets/i18n/th-TH/sidebar.json';
import notification from '../../../../assets/i18n/th-TH/notification.json';
import alert from '../../../../assets/i18n/th-TH/alert.json';
import actionSheet from '../../../../assets/i18n/th-TH/action_sheet.json';
import button from '../../../../assets/i18n/th-TH/button.json';
import receipt from '../../../../assets/i18n/th-TH/receipt.json';
import avatarUploader from '../../../../assets/i18n/th-TH/avatar_uploader.json';
import csvReader from '../../../../assets/i18n/th-TH/csv_reader.json';
import datepicker from '../../../../assets/i18n/th-TH/datepicker.json';
import daterangePicker from '../../../../assets/i18n/th-TH/daterange_picker.json';
import itemQuantity from '../../../../assets/i18n/th-TH/item_quantity.json';
import numpad from '../../../../assets/i18n/th-TH/numpad.json';
import multipleCategorySelector from '../../../../assets/i18n/th-TH/multiple_category_selector.json';
import multipleItemTypeSelector from '../../../../assets/i18n/th-TH/multiple_item_type_selector.json';
import productSelector from '../../../../assets/i18n/th-TH/product_selector.json';
import preloader from '../../../../assets/i18n/th-TH/preloader.json';
import printOptions from '../../../../assets/i18n/th-TH/print_options.json';
import unit from '../../../../assets/i18n/th-TH/unit.json';
import weightUnit from '../../../../assets/i18n/th-TH/weight_unit.json';
import auth from '../../../../assets/i18n/th-TH/auth.json';
import forgetPassword from '../../../../assets/i18n/th-TH/forget_password.json';
import join from '../../../../assets/i18n/th-TH/join.json';
import login from '../../../../assets/i18n/th-TH/login.json';
import guest from '../../../../assets/i18n/th-TH/guest.json';
import itemTable from '../../../../assets/i18n/th-TH/item_table.json';
import labelTemplate from '../../../../assets/i18n/th-TH/label_template.json';
import label from '../../../../assets/i18n/th-TH/label.json';
import branchSelector from '../../../../assets/i18n/th-TH/branch_selector.json';
import posTemplate from '../../../../assets/i18n/th-TH/pos_template.json';
import pos from '../../../../assets/i18n/th-TH/pos.json';
import categoryTemplate from '../../../../assets/i18n/th-TH/category_template.json';
import category from '../../../../assets/i18n/th-TH/category.json';
import promotion from '../../../../assets/i18n/th-TH/promotion.json';
import todayReceipt from '../../../../assets/i18n/th-TH/today_receipt.json';
import goodsReceiptDailyReports from '../../../../assets/i18n/th-TH/goods_receipt_daily_reports.json';
import inventoryDailyReports from '../../../../assets/i18n/th-TH/inventory_daily_reports.json';
import productReports from '../../../../assets/i18n/th-TH/product_reports.json';
import dailyReports from '../../../../assets/i18n/th-TH/daily_reports.json';
import reports from '../../../../assets/i18n/th-TH/reports.json';
import salePriceReports from '../../../../assets/i18n/th-TH/sale_price_reports.json';
import lock from '../../../../assets/i18n/th-TH/lock.json';
import profile from '../../../../assets/i18n/th-TH/profile.json';
import date from '../../../../assets/i18n/th-TH/date.json';
import receiptSetting from '../../../../assets/i18n/th-TH/receipt_setting.json';
import notificationSetting from '../../../../assets/i18n/th-TH/notification_setting.json';
import soundSetting from '../../../../assets/i18n/th-TH/sound_setting.json';
import calculationSetting from '../../../../assets/i18n/th-TH/calculation_setting.json';
import termsAndCondition from '../../../../assets/i18n/th-TH/terms_and_condition.json';
import privacyPolicy from '../../../../assets/i18n/th-TH/privacy_policy.json';
import posSetting from '../../../../assets/i18n/th-TH/pos_setting.json';
import permissionSetting from '../../../../assets/i18n/th-TH/permission_setting.json';
import deviceSetting from '../../../../assets/i18n/th-TH/device_setting.json';
import mainProfile from '../../../../assets/i18n/th-TH/main_profile.json';
import languageSetting from '../../../../assets/i18n/th-TH/language_setting.json';
import settingNavigators from '../../../../assets/i18n/th-TH/setting_navigators.json';
import contact from '../../../../assets/i18n/th-TH/contact.json';
import drugAllergy from '../../../../assets/i18n/th-TH/drug_allergy.json';
import customer from '../../../../assets/i18n/th-TH/customer.json';
import itemPromotionViewer from '../../../../assets/i18n/th-TH/item_promotion_viewer.json';
import itemRemarkViewer from '../../../../assets/i18n/th-TH/item_remark_viewer.json';
import calculatorTemplate from '../../../../assets/i18n/th-TH/calculator_template.json';
import calculator from '../../../../assets/i18n/th-TH/calculator.json';
import document from '../../../../assets/i18n/th-TH/document.json';
import pdf from '../../../../assets/i18n/th-TH/pdf.json';
import inventory from '../../../../assets/i18n/th-TH/inventory.json';
import database from '../../../../assets/i18n/th-TH/database.json';

/**
 * The keys are the first part of each text key: 'item_remark_viewer.invalid_form' is looked for in
 * the group `item_remark_viewer`, so renaming one here breaks every caller that spells it out.
 * Their order counts too, as the test compares `Object.keys` with the list in `groups.json`
 * position by position; a new group therefore needs an import, an entry here, the same place in
 * that list and a counterpart in the English table. When the pages are in another language,
 * `I18nService.get` looks up only these names: 'pos' gives the group, 'pos.thankyou' an empty
 * object.
 */
export default {
  warning,
  app,
  payment_channels: paymentChannels,
  item_types: itemTypes,
  items,
  sidebar,
  notification,
  alert,
  action_sheet: actionSheet,
  button,
  receipt,
  avatar_uploader: avatarUploader,
  csv_reader: csvReader,
  datepicker,
  daterange_picker: daterangePicker,
  item_quantity: itemQuantity,
  numpad,
  multiple_category_selector: multipleCategorySelector,
  multiple_item_type_selector: multipleItemTypeSelector,
  product_selector: productSelector,
  preloader,
  print_options: printOptions,
  unit,
  weight_unit: weightUnit,
  auth,
  forget_password: forgetPassword,
  join,
  login,
  guest,
  item_table: itemTable,
  label_template: labelTemplate,
  label,
  branch_selector: branchSelector,
  pos_template: posTemplate,
  pos,
  category_template: categoryTemplate,
  category,
  promotion,
  today_receipt: todayReceipt,
  goods_receipt_daily_reports: goodsReceiptDailyReports,
  inventory_daily_reports: inventoryDailyReports,
  product_reports: productReports,
  daily_reports: dailyReports,
  reports,
  sale_price_reports: salePriceReports,
  lock,
  profile,
  date,
  receipt_setting: receiptSetting,
  notification_setting: notificationSetting,
  sound_setting: soundSetting,
  calculation_setting: calculationSetting,
  terms_and_condition: termsAndCondition,
  privacy_policy: privacyPolicy,
  pos_setting: posSetting,
  permission_setting: permissionSetting,
  device_setting: deviceSetting,
  main_profile: mainProfile,
  language_setting: languageSetting,
  setting_navigators: settingNavigators,
  contact,
  drug_allergy: drugAllergy,
  customer,
  item_promotion_viewer: itemPromotionViewer,
  item_remark_viewer: itemRemarkViewer,
  calculator_template: calculatorTemplate,
  calculator,
  document,
  pdf,
  inventory,
  database,
};

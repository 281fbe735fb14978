// The check of the texts stands with the scripts; from here it joins the files whose types and lint are checked.
import '../scripts/i18n.spec';

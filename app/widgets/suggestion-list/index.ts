export { SuggestionList } from './suggestion-list';

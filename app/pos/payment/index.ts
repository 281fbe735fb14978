export { CalculatorModal, type PaymentAnswer } from './calculator-modal';
